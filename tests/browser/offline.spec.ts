/*
 * These tests check how the built application behaves without a network and when a new version
 * appears. Most run against a server process of their own, started on a copy of the build, so a
 * test can stop it or edit its files without touching the others. They wait until the browser has
 * kept or controls what it needs, then take the server away or change a file, and read both what
 * the page shows and what the cache holds. One test needs no server and compares two files of the
 * build.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync, cpSync, readFileSync, writeFileSync } from 'node:fs';
import { expect, type Page, test } from '@playwright/test';
import { enterNewClinic } from './first-access.ts';
import { listBuildFiles, waitForKeptFiles } from './kept-files.ts';

interface Site {
  address: string;
  /** The folder that it hosts: what changes there is a new version. */
  client: string;
  /**
   * Resolves when the process has ended. A second call is harmless, which matters because the
   * fixture calls it again after a test that has already used it.
   */
  goDown: () => Promise<void>;
}

/** A host of its own for each test, which can go down or get a new version. */
const hosted = test.extend<{ site: Site }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the fixtures' names from this pattern
  site: async ({}, use, testInfo) => {
    const client = testInfo.outputPath('client');
    cpSync('dist/client', client, { recursive: true });
    // Tests that run at the same time get different ports: index 0 gives 4190, index 2 gives 4192.
    // The next test in the same slot reuses the port, so the tear-down has to wait for the exit.
    const port = String(4190 + testInfo.parallelIndex);
    const options = ['--port', port, '--client', client, '--data', testInfo.outputPath('data')];
    const server: ChildProcess = spawn('node', ['dist/server/main.js', ...options]);
    // The first output is taken as the sign that the server is ready. Opening a page earlier could
    // meet a refused connection.
    if (server.stdout) await once(server.stdout, 'data');
    const goDown = async () => {
      // A process ended by a signal keeps `exitCode` at null, so on a second call it is `kill()`
      // returning false that stops here. Waiting for an exit that has already happened would hang.
      if (server.exitCode !== null || !server.kill()) return;
      await once(server, 'exit');
    };
    await use({ address: `http://localhost:${port}`, client, goDown });
    await goDown();
  },
});

hosted('after one visit every module opens without a network, by keyboard alone', async ({ page, site }) => {
  await enterNewClinic(page, site.address);
  await waitForKeptFiles(page);

  await site.goDown();
  // With the server gone, this address has to be answered from what the browser kept, although it
  // has a path and a query of its own.
  await page.goto(`${site.address}/clientes?origem=atalho`);
  const modules = page.getByRole('button', { name: /^Abrir módulo / });
  await expect(modules).toHaveCount(22);
  // Shows that Tab alone reaches the list. If it didn't, the loop would run until the test's time
  // limit.
  while (!(await modules.first().evaluate((link) => link === document.activeElement))) {
    await page.keyboard.press('Tab');
  }
  for (const module of await modules.all()) {
    await module.focus();
    await page.keyboard.press('Enter');
    await expect(module).toHaveAttribute('aria-current', 'page');
    await expect(page.getByRole('heading', { level: 1 })).toBeVisible();
    // The list of modules would go on covering the one that was chosen.
    await expect(page.locator('#erp-main-content')).toBeFocused();
  }
  // Loads the scripts of the build whether or not opening the modules asked for them. One that
  // can't be had offline rejects the whole `Promise.all` and fails the test.
  const units = listBuildFiles().filter((file) => file.endsWith('.js'));
  await page.evaluate((paths) => Promise.all(paths.map((path) => import(path))), units);
});

hosted('without a network a new version takes over once all of it is here', async ({ page, site }) => {
  await page.goto(site.address);
  await waitForKeptFiles(page);
  // `replace` with a string changes the first match alone. For the list of files that is the
  // bracket that opens it, so `["a"]` becomes `["/assets/agenda-a1b2c3d4.js","a"]`.
  const change = (file: string, from: string, to: string) => {
    const path = `${site.client}/${file}`;
    writeFileSync(path, readFileSync(path, 'utf8').replace(from, to));
  };
  // Reads the title from the cached page, not from the open one, because the two differ while a
  // version is incomplete.
  const readKeptTitle = () =>
    page.evaluate(
      async () => (await (await caches.match('/index.html'))?.text())?.match(/<title>(.*)</)?.[1],
    );

  change('index.html', '<title>', '<title>Novo ');
  change('build-files.json', '[', '["/assets/agenda-a1b2c3d4.js",');
  // Waiting starts before the reload, or the response could pass unnoticed.
  const missing = page.waitForResponse('**/agenda-a1b2c3d4.js');
  await page.reload();
  await missing;
  await expect(page).toHaveTitle('Novo Ostrel Vidoda');
  // The page came from the server and has the new title, but one listed file couldn't be fetched,
  // so the kept version must still be the old one.
  expect(await readKeptTitle()).toBe('Ostrel Vidoda');

  // An empty file is enough to complete the list. The cache is filled in the background, hence the
  // polling after the reload.
  writeFileSync(`${site.client}/assets/agenda-a1b2c3d4.js`, '');
  await page.reload();
  await expect.poll(readKeptTitle).toBe('Novo Ostrel Vidoda');
});

// A browser installs a new worker when the bytes of its script differ. Having the name of the
// application's main script inside `sw.js` ties those bytes to the build.
test('pages that stay open hear of a new version: each build has another worker', () => {
  const page = readFileSync('dist/client/index.html', 'utf8');
  const [application = 'none'] = page.match(/\/assets\/index-[\w-]+\.js/) ?? [];
  expect(readFileSync('dist/client/sw.js', 'utf8')).toContain(application);
});

hosted('a new version reloads no page in which somebody has typed', async ({ context, page, site }) => {
  // The second page shares the worker but gets no input. Its reload proves that the new version
  // took over, so the typed text didn't survive merely because nothing happened.
  const untouched = await context.newPage();
  for (const opened of [page, untouched]) {
    await opened.goto(site.address, { waitUntil: 'networkidle' });
    await opened.waitForFunction(() => navigator.serviceWorker.controller !== null);
  }
  const field = page.getByRole('textbox').first();
  await field.fill('Cólica desde as 22h');
  const reloaded = untouched.waitForEvent('load');

  appendFileSync(`${site.client}/sw.js`, '// a new version');
  await page.evaluate(async () => {
    const registration = await navigator.serviceWorker.ready;
    await registration.update();
    // `installing` becomes null once the new worker has left that phase.
    while (registration.installing) await new Promise((resolve) => setTimeout(resolve, 50));
  });
  await letOutdatedWorkerRest(page);

  await reloaded;
  // Longer than a page has to be at rest before it reloads.
  await page.waitForTimeout(7_000);
  await expect(field).toHaveValue('Cólica desde as 22h');
});

/** Watched by the test's debugger it never does, and the new one would wait for it. */
async function letOutdatedWorkerRest(page: Page) {
  const debug = await page.context().newCDPSession(page);
  const statuses = new Map<string, string>();
  // The statuses are gathered across events, because one event may report the new worker as
  // installed and a later one the old worker as running. Once an installed worker is known, the
  // activated one is stopped whenever an event shows it running.
  debug.on('ServiceWorker.workerVersionUpdated', ({ versions }) => {
    for (const { versionId, status } of versions) statuses.set(versionId, status);
    if (![...statuses.values()].includes('installed')) return;
    for (const { versionId, status, runningStatus } of versions) {
      if (status === 'activated' && runningStatus === 'running')
        void debug.send('ServiceWorker.stopWorker', { versionId });
    }
  });
  // Enabled after the handler is in place, so that the first reports aren't lost.
  await debug.send('ServiceWorker.enable');
}
