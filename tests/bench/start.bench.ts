/*
 * Measures the start of the application by the compressed size of its entry files and by the time
 * until the shell is there. The size is read from the built client on disk. The time is taken in
 * the browser, first with the caches emptied before each run and then with them left as they are.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { type Page, test } from '@playwright/test';
import { APPLICATION } from '@tests/support/clinic-browser/address.ts';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { median } from './median.ts';
import { formatMilliseconds, report } from './results.ts';

const CLIENT = 'dist/client';
const RUNS = 7;

test('the start', async () => {
  report({ what: 'What the first page loads, compressed', figure: `${measureEntry()} kB` });
  await withClinicAtWork(async (page) => {
    const cold = await repeat(page, forgetApplication);
    report({ what: 'From an address to the usable shell, nothing cached', figure: formatMilliseconds(cold) });
    const cached = await repeat(page, async () => {});
    report({ what: 'From an address to the usable shell, cached', figure: formatMilliseconds(cached) });
  });
});

/** The page with the scripts and styles that it names. */
function measureEntry(): number {
  const page = readFileSync(join(CLIENT, 'index.html'), 'utf8');
  // An attribute src="/assets/main.js" gives 'assets/main.js'. Scripts that are loaded later,
  // without being named in the page, don't count.
  const files = [...page.matchAll(/(?:src|href)="\/(assets\/[^"]+)"/g)].map(([, file = '']) => file);
  const sizes = ['index.html', ...files].map((file) => gzipSync(readFileSync(join(CLIENT, file))).length);
  return Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1000);
}

async function repeat(page: Page, prepare: (page: Page) => Promise<void>): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    await waitForSync(page);
    // From a page of the application, an address that differs only after the # would load nothing
    // anew. The blank page forces a real navigation.
    await page.goto('about:blank');
    await prepare(page);
    // Returns as soon as the navigation is committed, so that the look for the shell begins while
    // the page is still loading.
    await page.goto('/#clientes', { waitUntil: 'commit' });
    times.push(await page.evaluate(waitForShell));
  }
  return median(times);
}

/**
 * Empties the HTTP cache and removes service workers and their caches. Other storage of the
 * origin, such as IndexedDB, isn't named and stays.
 */
async function forgetApplication(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Network.clearBrowserCache');
  const storageTypes = 'service_workers,cache_storage';
  await browser.send('Storage.clearDataForOrigin', { origin: APPLICATION, storageTypes });
  await browser.detach();
}

/** Runs in the page; its clock starts with the navigation. */
function waitForShell(): Promise<number> {
  return new Promise((resolve) => {
    const look = () => {
      // The timeout lets the task at hand finish before the clock is read.
      if (document.querySelector('#erp-main-content')) setTimeout(() => resolve(performance.now()));
      else requestAnimationFrame(look);
    };
    look();
  });
}
