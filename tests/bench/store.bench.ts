/*
 * Runs the store script in browser pages and reports opening, reads and saving. Opening gets
 * several pages and a median; the reads and the save share one last page.
 */
import { test } from '@playwright/test';
import { openScriptPage, withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';

declare const testPage: typeof import('./store-page.ts');

const SCRIPT = 'tests/bench/store-page.ts';
const OPENINGS = 7;

test('the local database', async () => {
  await withClinicBrowser({ serviceWorkers: 'block' }, async (context) => {
    const openings: Timings[] = [];
    for (let run = 0; run < OPENINGS; run += 1) {
      // A new page for each run, because an opening can only be timed where the database is still
      // closed.
      const page = await openScriptPage(context, SCRIPT);
      openings.push(await page.evaluate(() => testPage.timeOpening()));
      await page.close();
    }
    reportTimings('Opening the database', medianTimings(openings));

    const page = await openScriptPage(context, SCRIPT);
    const reads = await page.evaluate(() => testPage.timeReads());
    for (const [what, timings] of Object.entries(reads)) reportTimings(what, timings);
    // Saving comes last, so that its writes don't disturb the reads.
    reportTimings('Saving a client', await page.evaluate(() => testPage.timeSave()));
  });
});
