/*
 * Runs the timing script for visits in a browser page and passes each named pair of timings on to
 * the results; the measuring happens in the page, not here.
 */
import { test } from '@playwright/test';
import { openScriptPage, withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { reportTimings } from './results.ts';

declare const testPage: typeof import('./lists-page.ts');

test('a list of 50,000 visits', async () => {
  await withClinicBrowser({ serviceWorkers: 'block' }, async (context) => {
    const page = await openScriptPage(context, 'tests/bench/lists-page.ts');
    const visits = await page.evaluate(() => testPage.timeVisits());
    for (const [what, timings] of Object.entries(visits)) reportTimings(what, timings);
  });
});
