/*
 * Measures the sign-in twice: as a user sees it, from the Enter key to a changed main area, and
 * then without the screens, in a page that only runs a script. The first part has to come first,
 * because it signs in on this device.
 */
import { test } from '@playwright/test';
import { openScriptPage } from '@tests/support/clinic-browser/clinic-profile.ts';
import { fillSignIn } from '@tests/support/clinic-browser/sign-in.ts';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { median } from './median.ts';
import { formatMilliseconds, report, reportTimings } from './results.ts';
import { timeUntilChanged } from './waiting.ts';

declare const testPage: typeof import('./sign-in-page.ts');

const RUNS = 7;

test('the sign-in', async () => {
  await withClinicAtWork(
    async (page) => {
      const waits: number[] = [];
      for (let run = 0; run < RUNS; run += 1) {
        await waitForSync(page);
        // Signing out and filling in the form aren't timed; the clock runs for the Enter key
        // alone.
        await page.getByRole('button', { name: 'Sair', exact: true }).click();
        await fillSignIn(page);
        waits.push(await timeUntilChanged(page, '#erp-main-content', () => page.keyboard.press('Enter')));
      }
      report({ what: 'From the password to the usable shell', figure: formatMilliseconds(median(waits)) });
      await page.close();

      // The device has its key by now, so that no server is asked.
      const scriptPage = await openScriptPage(page.context(), 'tests/bench/sign-in-page.ts');
      const timings = await scriptPage.evaluate(() => testPage.timeSignIn());
      // The limit leaves a fifth on top of the derivation: 120 ms beside 100 ms just reaches it.
      reportTimings('Signing in', timings, { reference: 'deriving a key from the password', limit: 1.2 });
    },
    { serviceWorkers: 'block' },
  );
});
