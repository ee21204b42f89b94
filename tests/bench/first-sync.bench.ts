import { test } from '@playwright/test';
import { openScriptPage, withNewBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { TEST_PASSWORD } from '../../server/central/test-device.ts';
import { OWNER_LOGIN, openClinicServer } from './clinic-server.ts';
import { formatMilliseconds, report } from './results.ts';
import { SYNCED_RECORDS } from './synced-records.ts';

declare const testPage: typeof import('./first-sync-page.ts');

const PAGE_SIZE = 25;
/** Long enough for what happens once a second. */
const STRETCH = 5000;

test('the first sync', async () => {
  const server = await openClinicServer();
  const { pulls } = server;
  /** Milliseconds per record, once the device has `from` records. */
  const costFrom = (from: number, count = STRETCH) =>
    ((pulls[(from + count) / PAGE_SIZE] ?? Number.NaN) - (pulls[from / PAGE_SIZE] ?? Number.NaN)) / count;

  await withNewBrowser(async (context) => {
    const rawPage = await openScriptPage(context, 'tests/bench/first-sync-page.ts', server.address);
    const raw = await rawPage.evaluate(() => testPage.timeRawWrite());
    await rawPage.close();

    const page = await context.newPage();
    await page.goto(server.address);
    await page.getByLabel('Usuário (e-mail)').fill(OWNER_LOGIN);
    await page.getByLabel('Senha', { exact: true }).fill(TEST_PASSWORD);
    await page.keyboard.press('Enter');
    await page.locator('#erp-main-content').waitFor({ timeout: 0 });
    const perRecord = costFrom(0, SYNCED_RECORDS - PAGE_SIZE);
    report({
      what: 'First sync of a device',
      figure: `${Math.round(1000 / perRecord)} records/s`,
      comparison: {
        ratio: perRecord / raw,
        reference: `writing them raw (${Math.round(1000 / raw)} records/s)`,
      },
    });
    const early = costFrom(1000);
    const late = costFrom(SYNCED_RECORDS - STRETCH - PAGE_SIZE);
    report({
      what: 'A record when 50,000 are there',
      figure: formatMilliseconds(late),
      comparison: { ratio: late / early, reference: `a record when 1,000 are there`, limit: 1.25 },
    });
  });
  server.close();
});
