/*
 * Has a page prepare a batch of visits, then time its printed dossier and a PDF, and reports the
 * figures that come back. The script keeps its work in the page, so only plain numbers cross over
 * to the test.
 */
import { test } from '@playwright/test';
import { openScriptPage, withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { formatMilliseconds, report, reportTimings } from './results.ts';

declare const testPage: typeof import('./printing-page.ts');

test('printed documents', async () => {
  await withClinicBrowser({ serviceWorkers: 'block' }, async (context) => {
    const page = await openScriptPage(context, 'tests/bench/printing-page.ts');
    // The dossier is looked up by the id of this batch, so the batch has to be stored before it is
    // timed.
    await page.evaluate(() => testPage.closeBatch());
    const dossier = await page.evaluate(() => testPage.timeDossier());
    reportTimings('A dossier of 40 visits', dossier, { reference: 'raw reads of the same rows' });
    const { drawn, kept } = await page.evaluate(() => testPage.timePdf());
    report({
      what: 'A PDF of ten pages, drawn before',
      figure: formatMilliseconds(kept),
      comparison: { ratio: kept / drawn, reference: `drawing it (${formatMilliseconds(drawn)})` },
    });
  });
});
