/*
 * Measures how fast a new device receives a clinic's records, and whether a record costs more once
 * many are there. Speed is read off the server, from the moments at which a device asks for its
 * next page. The raw writes run first, with nothing else at work; then one device syncs, and when
 * it is mostly done a second one joins it. The last figure compares the two over the same stretch
 * of time.
 */
import { type BrowserContext, expect, type Page, test } from '@playwright/test';
import { openScriptPage, withNewBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { TEST_PASSWORD } from '../../server/central/test-device.ts';
import { type ClinicServer, OWNER_LOGIN, openClinicServer } from './clinic-server.ts';
import { formatMilliseconds, report } from './results.ts';
import { SYNCED_RECORDS } from './synced-records.ts';

declare const testPage: typeof import('./first-sync-page.ts');

const PAGE_SIZE = 25;
const WITHOUT_LIMIT = { timeout: 0 };

test('the first sync', async () => {
  const server = await openClinicServer();
  await withNewBrowser(async (context) => {
    const raw = await timeRawWrite(context, server);
    const page = await startFirstSync(context, server);
    // The speed is taken over the first four fifths, which leaves the last fifth for running
    // beside the second device.
    const most = SYNCED_RECORDS * 0.8;
    await waitForRecords(server, 0, most);
    const perRecord = timeOfRecords(server, most) / most;
    report({
      what: 'First sync of a device',
      figure: `${Math.round(1000 / perRecord)} records/s`,
      comparison: {
        ratio: perRecord / raw,
        reference: `writing them to the raw database (${Math.round(1000 / raw)} records/s)`,
      },
    });
    await withNewBrowser(async (secondContext) => {
      await startFirstSync(secondContext, server);
      // The second device syncs for as long as the first needs to show its main content. Then its
      // browser closes, and the times remain with the server.
      await page.locator('#erp-main-content').waitFor(WITHOUT_LIMIT);
    });
    reportGrowth(server);
  });
  server.close();
});

async function timeRawWrite(context: BrowserContext, { address }: ClinicServer): Promise<number> {
  // Opened at the server's address, and closed again before the first sync begins.
  const page = await openScriptPage(context, 'tests/bench/first-sync-page.ts', address);
  const time = await page.evaluate(() => testPage.timeRawWrite());
  await page.close();
  return time;
}

async function startFirstSync(context: BrowserContext, { address }: ClinicServer): Promise<Page> {
  const page = await context.newPage();
  await page.goto(address);
  await page.getByLabel('Usuário (e-mail)').fill(OWNER_LOGIN);
  await page.getByLabel('Senha', { exact: true }).fill(TEST_PASSWORD);
  await page.keyboard.press('Enter');
  return page;
}

async function waitForRecords({ pulls }: ClinicServer, device: number, count: number): Promise<void> {
  // More than, not equal: the request that follows page 1,600 is number 1,601, and its time is
  // what timeOfRecords reads for 40,000 records.
  await expect.poll(() => pulls()[device]?.length ?? 0, WITHOUT_LIMIT).toBeGreaterThan(count / PAGE_SIZE);
}

function timeOfRecords({ pulls }: ClinicServer, count: number): number {
  const [times = []] = pulls();
  // Place 0 is the first request and place n the one after n pages, so 40,000 records end at place
  // 1,600. A missing time gives NaN instead of a figure that looks right.
  return (times[count / PAGE_SIZE] ?? Number.NaN) - (times[0] ?? Number.NaN);
}

/** Two devices side by side, one almost full and one almost empty: the machine is as busy for both. */
function reportGrowth({ pulls }: ClinicServer): void {
  const [full = [], empty = []] = pulls();
  // The 41st request of the second device, made when it has 1,000 records behind it; the window
  // starts here.
  const start = empty[1000 / PAGE_SIZE] ?? Number.NaN;
  const end = full.at(-1) ?? Number.NaN;
  // Both devices are counted in the same window, which ends with the first device's last request.
  const countPages = (times: number[]) => times.filter((time) => time > start && time <= end).length;
  report({
    what: 'A record more when there are 50,000',
    figure: formatMilliseconds((end - start) / (countPages(full) * PAGE_SIZE)),
    comparison: {
      ratio: countPages(empty) / countPages(full),
      reference: 'a record more when there are 1,000',
      limit: 1.25,
    },
  });
}
