import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { type BrowserContext, test as base, expect, type Page, type Route } from '@playwright/test';
import {
  askForSync,
  joinClinic,
  openDevice,
  openWindow,
  registerClinic,
  signIn,
  synchronize,
} from './clinic-devices.ts';

interface Server {
  address: string;
  /** As a power cut does: it gets no chance to finish anything. */
  kill(): Promise<void>;
  start(): Promise<void>;
}

const test = base.extend<{ server: Server }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the fixtures' names from this pattern
  server: async ({}, use, testInfo) => {
    const port = String(4200 + testInfo.parallelIndex);
    const launch = () =>
      spawn('node', ['dist/server/main.js', '--port', port, '--data', testInfo.outputPath('data')]);
    let running = launch();
    const server: Server = {
      address: `http://localhost:${port}`,
      async kill() {
        const ended = once(running, 'exit');
        if (running.kill('SIGKILL')) await ended;
      },
      async start() {
        running = launch();
        await once(running.stdout, 'data');
      },
    };
    await once(running.stdout, 'data');
    await use(server);
    await server.kill();
  },
  baseURL: ({ server }, use) => use(server.address),
  // Requests that pass through the background worker could not be disturbed.
  serviceWorkers: 'block',
});

/** The server does what it is asked, but every third answer never arrives. Gives the way to end this. */
async function loseReplies(context: BrowserContext): Promise<() => void> {
  let replies = 0;
  let isOver = false;
  await context.route('**/__sync_api__/sync/**', async (route) => {
    if (isOver) return route.continue();
    const response = await route.fetch();
    replies += 1;
    await (replies % 3 === 0 ? route.abort() : route.fulfill({ response }));
  });
  return () => {
    isOver = true;
  };
}

/** Whether the server had stored the change is anybody's guess. */
async function killDuring(route: Route, server: Server): Promise<void> {
  const answer = route.fetch().catch(() => {});
  await server.kill();
  await answer;
  await server.start();
  await route.abort();
}

async function register(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Abrir módulo Clientes' }).click();
  await page.getByRole('button', { name: 'Novo cliente', exact: true }).first().click();
  await page.getByLabel('Nome / Razão social').fill(name);
  await page.getByRole('button', { name: 'Salvar', exact: true }).click();
  await expect(page.getByText('Cliente cadastrado.')).toBeVisible();
}

function readClients(page: Page): Promise<string[]> {
  return page.evaluate(
    () =>
      new Promise<string[]>((resolve, reject) => {
        const opening = indexedDB.open('OstrelVidoda');
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const reading = opening.result.transaction('clients').objectStore('clients').getAll();
          reading.onsuccess = () => {
            opening.result.close();
            resolve(reading.result.map(({ id, name, updatedAt }) => `${id} ${name} ${updatedAt}`).sort());
          };
        };
      }),
  );
}

test('a browser closed in a pull, lost replies and a server killed in a push leave equal data everywhere', async ({
  browser,
  server,
}) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  const colleague = await joinClinic(server.address, login);
  for (let number = 1; number <= 60; number += 1) {
    const updatedAt = new Date().toISOString();
    await colleague.push('clients', { id: `client_${number}`, name: `Haras ${number}`, updatedAt });
  }

  const closed = await openDevice(browser);
  let pages = 0;
  await closed.route('**/sync/pull', async (route) => {
    pages += 1;
    await (pages === 2 ? closed.close({ runBeforeUnload: true }) : route.continue());
  });
  const left = closed.waitForEvent('close');
  await signIn(closed, login).catch(() => left);
  await left;
  const stable = await openWindow(closed.context());
  // Without its background worker the application waits ten seconds before it syncs.
  await expect.poll(async () => (await readClients(stable)).length, { timeout: 20_000 }).toBe(60);

  const recoveries = [await loseReplies(office.context()), await loseReplies(stable.context())];
  await register(office, 'Ana no escritório');
  await askForSync(office);
  const unanswered = stable.waitForEvent('requestfailed', (request) => request.url().endsWith('/sync/push'));
  let isKilled = false;
  // It stays in place: the test tool answers the requests under way itself when it takes a handler away.
  await stable.route('**/sync/push', (route) => {
    if (isKilled) return route.fallback();
    isKilled = true;
    return killDuring(route, server);
  });
  // The save itself asks for a sync.
  await register(stable, 'Bento no estábulo');
  await unanswered;

  for (const recover of recoveries) recover();
  for (const page of [office, stable, office]) await synchronize(page);
  const clients = await readClients(office);
  expect(clients).toHaveLength(62);
  expect(await readClients(stable)).toEqual(clients);
  const fed = (await colleague.pullAll()).filter(({ aggregateType }) => aggregateType === 'clients');
  expect(fed.map(({ record: { id, name, updatedAt } }) => `${id} ${name} ${updatedAt}`).sort()).toEqual(
    clients,
  );
});
