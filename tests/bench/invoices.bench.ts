/*
 * Opens the script page in a clinic's browser with service workers blocked, lets it time the
 * finalising of invoices there, and reports the timings that come back from the page.
 */
import { test } from '@playwright/test';
import { openScriptPage, withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { reportTimings } from './results.ts';

declare const testPage: typeof import('./invoices-page.ts');

test("a supplier's invoice", async () => {
  await withClinicBrowser({ serviceWorkers: 'block' }, async (context) => {
    const page = await openScriptPage(context, 'tests/bench/invoices-page.ts');
    const timings = await page.evaluate(() => testPage.timeFinalizing());
    reportTimings('Finalising an invoice of forty lines', timings);
  });
});
