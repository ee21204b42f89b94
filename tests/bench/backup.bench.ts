/*
 * Measures the time and peak memory of a backup and its restore, with few pictures and with many.
 * For each size, one browser fills the clinic, sums it up and exports a file, and a new browser
 * restores that file and must arrive at the same sums. The times are reported beside raw reading
 * or writing of the same data, and the memory of the large run beside that of the small one.
 */
import { type BrowserContext, expect, type Page, test } from '@playwright/test';
import {
  openScriptPage,
  withClinicBrowser,
  withNewBrowser,
} from '@tests/support/clinic-browser/clinic-profile.ts';
import { measurePeak } from './browser-memory.ts';
import { report } from './results.ts';

/**
 * Exists only in the browser page. Here it gives the types to the functions that `evaluate` sends
 * there.
 */
declare const testPage: typeof import('./backup-page.ts');

/**
 * The two runs differ only in the pictures, by a factor of twenty; the audit trail has the same
 * length in both.
 */
const FEW_MEGABYTES = 100;
const MANY_MEGABYTES = 2_000;
const MOST_GROWTH = 1.25;

interface Measured {
  time: number;
  raw: number;
  memory: number;
}

test('a backup of ten years with their pictures', async () => {
  test.setTimeout(2 * 60 * 60 * 1000);
  const small = await backUpAndRestore(FEW_MEGABYTES);
  const large = await backUpAndRestore(MANY_MEGABYTES);
  reportBoth('Backing up', 'reading', small.backup, large.backup);
  reportBoth('Restoring', 'writing', small.restore, large.restore);
});

async function backUpAndRestore(megabytes: number): Promise<{ backup: Measured; restore: Measured }> {
  const path = test.info().outputPath(`backup-${megabytes}.json`);
  let sums: Record<string, string> = {};
  const backup: Measured = { time: 0, raw: 0, memory: 0 };
  await withClinicBrowser({}, async (context) => {
    const page = await openPage(context);
    await page.evaluate(() => testPage.addAuditTrail());
    // The size goes along as an argument, because a function sent to the page can't see the
    // variables of this one.
    await page.evaluate((size) => testPage.setPictures(size), megabytes);
    // Taken before the export, as the measure for what the other browser holds after the restore.
    sums = await page.evaluate(() => testPage.sumUp());
    backup.raw = await page.evaluate(() => testPage.timeRawRead());
    await page.close();
    // A new page: what the preparations left in memory is none of the backup's.
    const exporting = await openPage(context);
    // Listens before the export starts, so the download can't be missed, and without a time limit,
    // as a large export may take long.
    const downloading = exporting.waitForEvent('download', { timeout: 0 });
    backup.memory = await measurePeak(async () => {
      backup.time = await exporting.evaluate(() => testPage.exportBackup());
    });
    // Must happen while the context is open: Playwright deletes its downloads when it closes.
    await (await downloading).saveAs(path);
  });
  const restore: Measured = { time: 0, raw: 0, memory: 0 };
  await withNewBrowser(async (context) => {
    const page = await openPage(context);
    // `restoreBackup` takes the file from the first input in the document.
    await page.setContent('<input type="file">');
    await page.locator('input').setInputFiles(path);
    restore.memory = await measurePeak(async () => {
      restore.time = await page.evaluate(() => testPage.restoreBackup());
    });
    // Compared before `timeRawWrite` writes to the stores again.
    expect(await page.evaluate(() => testPage.sumUp())).toEqual(sums);
    restore.raw = await page.evaluate(() => testPage.timeRawWrite());
  });
  return { backup, restore };
}

function openPage(context: BrowserContext): Promise<Page> {
  return openScriptPage(context, 'tests/bench/backup-page.ts');
}

function reportBoth(what: string, rawWork: string, small: Measured, large: Measured): void {
  // A backup of 30,000 ms beside a raw read of 12,000 ms is reported as 30.0 s with a ratio of
  // 2.5.
  for (const [size, { time, raw }] of [
    [FEW_MEGABYTES, small],
    [MANY_MEGABYTES, large],
  ] as const) {
    report({
      what: `${what} ten years with ${size} MB of pictures`,
      figure: `${(time / 1000).toFixed(1)} s`,
      comparison: { ratio: time / raw, reference: `${rawWork} the same raw (${(raw / 1000).toFixed(1)} s)` },
    });
  }
  // The limit is on growth, not on size: 400 MB in the small run and 480 MB in the large one give
  // 1.2, which is within 1.25.
  report({
    what: `Memory for ${what.toLowerCase()} ${MANY_MEGABYTES} MB of pictures`,
    figure: `${Math.round(large.memory / 1024 ** 2)} MB`,
    comparison: {
      ratio: large.memory / small.memory,
      reference: `with ${FEW_MEGABYTES} MB (${Math.round(small.memory / 1024 ** 2)} MB)`,
      limit: MOST_GROWTH,
    },
  });
}
