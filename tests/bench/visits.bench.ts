/*
 * Runs the timings of the visit work inside a browser page and reports each by its name.
 */
import { test } from '@playwright/test';
import { openScriptPage, withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { reportTimings } from './results.ts';

/**
 * A type only: the value exists in the page, so it can be used only within `evaluate`.
 */
declare const testPage: typeof import('./visits-page.ts');

test('the work at a visit', async () => {
  await withClinicBrowser({ serviceWorkers: 'block' }, async (context) => {
    const page = await openScriptPage(context, 'tests/bench/visits-page.ts');
    const work = await page.evaluate(() => testPage.timeVisitWork());
    for (const [what, timings] of Object.entries(work)) reportTimings(what, timings);
  });
});
