import { type BrowserContext, type Page, test } from '@playwright/test';
import { APPLICATION } from '@tests/support/clinic-browser/address.ts';
import { openEmptyPage, withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { buildPageScript } from '@tests/support/clinic-browser/page-script.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';

declare const testPage: typeof import('./store-page.ts');

const OPENINGS = 7;

test('the local database', async () => {
  const script = await buildPageScript('tests/bench/store-page.ts');
  await withClinicBrowser({ serviceWorkers: 'block' }, async (context) => {
    const openings: Timings[] = [];
    for (let run = 0; run < OPENINGS; run += 1) {
      const page = await openPage(context, script);
      openings.push(await page.evaluate(() => testPage.timeOpening()));
      await page.close();
    }
    reportTimings('Opening the database, with its repairs', medianTimings(openings));

    const page = await openPage(context, script);
    const reads = await page.evaluate(() => testPage.timeReads());
    for (const [what, timings] of Object.entries(reads)) reportTimings(`Reading ${what}`, timings);
    reportTimings('Saving a client', await page.evaluate(() => testPage.timeSave()));
  });
});

async function openPage(context: BrowserContext, script: string): Promise<Page> {
  const page = await openEmptyPage(context, APPLICATION);
  await page.addScriptTag({ content: script });
  return page;
}
