/*
 * Runs the worker's modules against a Cache Storage made of maps and a network that each test
 * scripts, without a service worker. `stored` is the state that they share: a test fills it
 * directly or through the functions under test, then reads it back through them. `beforeEach`
 * empties it and sets the globals again, while `network` keeps its last behaviour, so a test that
 * fetches must first say what the network answers. The database test uses an in-memory IndexedDB
 * instead.
 */
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { beforeEach, expect, it, vi } from 'vitest';
import { DATABASE_NAME, LocalDatabase } from '@/store/database.ts';
import { cacheFirstAsset } from './assets.ts';
import { ASSET_CACHE, deleteOutdatedCaches, SHELL_CACHE } from './caches.ts';
import { forgetClinicFiles } from './clinic-files.ts';
import { cacheShell, cacheUsableShell, networkFirstNavigation } from './shell-page.ts';
import { persistSyncConfig } from './sync-config.ts';

const SITE = 'https://clinica.example';
const UNIT = '/assets/agenda-B9Zwd8pE.js';
/**
 * The quotes round the address matter: `cacheShell` finds the files of a page by them, and doesn't
 * store a page in which it finds none.
 */
const PAGE = `<div id="root"></div><script type="module" src="${UNIT}"></script>`;

/**
 * Cache name, then path, then response. Being a map, it lists the caches in the order in which
 * they were added.
 */
const stored = new Map<string, Map<string, Response>>();
const network = vi.fn<(path: string) => Promise<Response>>();
/**
 * When false, `put` fails for paths that end in `.js` as a full disk would, while pages can still
 * be stored.
 */
let hasRoomForScripts: boolean;

beforeEach(() => {
  stored.clear();
  hasRoomForScripts = true;
  vi.stubGlobal('location', { origin: SITE });
  vi.stubGlobal('fetch', (request: Request | string) => network(pathOf(request)));
  vi.stubGlobal('caches', {
    keys: async () => [...stored.keys()],
    delete: async (name: string) => stored.delete(name),
    // Looks through all the caches, the oldest first, and ignores the options. It gives out a
    // clone, since a body can be read only once and the stored one must serve again.
    match: async (key: Request | string) => {
      const kept = [...stored.values()].map((responses) => responses.get(pathOf(key)));
      return kept.find(Boolean)?.clone();
    },
    open: async (name: string) => {
      const responses = stored.get(name) ?? new Map<string, Response>();
      stored.set(name, responses);
      return {
        match: async (key: Request | string) => responses.get(pathOf(key))?.clone(),
        put: async (key: Request | string, response: Response) => {
          const path = pathOf(key);
          if (!hasRoomForScripts && path.endsWith('.js')) throw new DOMException('', 'QuotaExceededError');
          responses.set(path, response);
        },
        delete: async (key: Request | string) => responses.delete(pathOf(key)),
        keys: async () => [...responses.keys()].map((path) => new Request(SITE + path)),
      };
    },
  });
});

it('never takes a page for a script', async () => {
  // A page already lies under the script's name. `findKept` passes over it, the network answers
  // with a page too, and that makes the 502. The real script then replaces the bad copy and serves
  // offline, whereas a script that was never stored ends in the 503.
  stored.set(ASSET_CACHE, new Map([[UNIT, html('Página não encontrada')]]));
  network.mockResolvedValue(html('Página não encontrada'));
  expect(await load(UNIT)).toMatchObject({ status: 502 });
  network.mockResolvedValue(script());
  expect(await (await load(UNIT)).text()).toBe('export {}');
  network.mockRejectedValue(new TypeError('offline'));
  expect(await (await load(UNIT)).text()).toBe('export {}');
  expect(await load('/assets/outro-B9Zwd8pE.js')).toMatchObject({ status: 503 });
});

it('fetches a file once for all who need it at the same moment', async () => {
  // The calls of the test before would otherwise count in `toHaveBeenCalledOnce`.
  network.mockClear();
  network.mockResolvedValue(script());
  // Both calls start before either fetch has ended, so the second finds the first one's promise in
  // `underway`. Each gets its own clone, which is why both bodies can be read.
  const answers = await Promise.all([load(UNIT), load(UNIT)]);
  expect(await Promise.all(answers.map((answer) => answer.text()))).toEqual(['export {}', 'export {}']);
  expect(network).toHaveBeenCalledOnce();
});

it('keeps the page for the next start only with the files that it needs', async () => {
  const offline = Promise.reject(new TypeError('offline'));
  network.mockResolvedValue(new Response('', { status: 404 }));
  // The script answers 404 and isn't stored, so the page that names it isn't either, and the
  // offline start has only the 503.
  await cacheShell(html(PAGE));
  expect(await networkFirstNavigation(offline)).toMatchObject({ status: 503 });

  network.mockResolvedValue(script());
  await cacheShell(html(PAGE));
  // A page that names no file, such as a hotel's login page, must not replace the one stored just
  // before.
  await cacheShell(html('Entre na rede do hotel'));
  expect(await (await networkFirstNavigation(offline)).text()).toBe(PAGE);
  expect(await (await networkFirstNavigation(Promise.resolve(html('nova')))).text()).toBe('nova');
  // A 502 is an answer, but from 500 up the kept page goes first.
  const failing = Promise.resolve(new Response('', { status: 502 }));
  expect(await (await networkFirstNavigation(failing)).text()).toBe(PAGE);
});

it('keeps the page that still opens when a new version finds no room for its files', async () => {
  network.mockResolvedValue(script());
  await cacheShell(html(PAGE));
  hasRoomForScripts = false;
  // Only the script's name changes, to `agenda-nova-B9Zwd8pE.js`. It is fetched, but its `put`
  // fails and `fetchAsset` swallows that; only the second look by `keepAsset` shows that it is
  // missing.
  await cacheShell(html(PAGE.replace('agenda', 'agenda-nova')));
  expect(await (await networkFirstNavigation(Promise.reject(new TypeError('offline')))).text()).toBe(PAGE);
});

it('goes on with the page before until every module of a new version is here', async () => {
  const module = '/assets/vacinas-C7d8E9f0.js';
  network.mockImplementation(async (path) =>
    path === '/build-files.json' ? Response.json([UNIT, module]) : script(),
  );
  const readKept = async () => (await caches.match('/index.html'))?.text();
  const newer = `${PAGE}<!-- newer -->`;
  // With no page kept, this one is stored without asking for the list of files. The second call
  // finds a different page, asks for the list and misses `module`, so the first stays until `load`
  // has brought that file.
  await cacheUsableShell(html(PAGE));
  await cacheUsableShell(html(newer));
  expect(await readKept()).toBe(PAGE);
  await load(module);
  await cacheUsableShell(html(newer));
  expect(await readKept()).toBe(newer);
});

it('waits two seconds for the network, unless it has no page to show', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  let answer: (response: Response) => void = () => {};
  const reply = new Promise<Response>((resolve) => {
    answer = resolve;
  });
  // Starts with no page stored. After two seconds it looks for one in vain, and from then on it
  // waits for `reply` however long that takes.
  const firstVisit = networkFirstNavigation(reply);
  await vi.advanceTimersByTimeAsync(2_000);
  // Stored only after the first visit has looked, so that just the later one can fall back to it.
  stored.set(SHELL_CACHE, new Map([['/index.html', html(PAGE)]]));
  const laterVisit = networkFirstNavigation(reply);
  await vi.advanceTimersByTimeAsync(2_000);
  vi.useRealTimers();

  expect(await (await laterVisit).text()).toBe(PAGE);
  answer(html('tardia'));
  expect(await (await firstVisit).text()).toBe('tardia');
});

it('keeps the files of the version before, from which open pages still load', async () => {
  for (const name of [
    'oeq-v9-assets',
    'oeq-v27-shell',
    'oeq-v27-assets',
    SHELL_CACHE,
    ASSET_CACHE,
    'other',
  ]) {
    // The numbers are compared as numbers: as text, v9 would come after v27 and be kept as the
    // version before. `other` goes as well, since its name isn't among the four that are kept.
    stored.set(name, new Map());
  }
  await deleteOutdatedCaches();
  expect([...stored.keys()]).toEqual(['oeq-v27-shell', 'oeq-v27-assets', SHELL_CACHE, ASSET_CACHE]);
});

it('forgets the clinic’s files that earlier versions kept', async () => {
  const picture = '/__sync_api__/files/animals%2Festrela.png';
  // The requests that `keys` rebuilds from these paths carry no headers, so here the path alone
  // marks the picture as the clinic's.
  stored.set('oeq-v27-assets', new Map([picture, UNIT].map((path) => [path, script()])));
  await forgetClinicFiles();
  expect([...(stored.get('oeq-v27-assets')?.keys() ?? [])]).toEqual([UNIT]);
});

it('writes into the database of the application, but never makes one', async () => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  await persistSyncConfig({ baseUrl: SITE });
  // Opening a database that doesn't exist starts an upgrade. `persistSyncConfig` aborts it, and no
  // empty database is left behind.
  expect(await indexedDB.databases()).toEqual([]);

  // The worker has its own copy of the database's name. This part fails if that copy and the
  // store's `DATABASE_NAME` ever differ, or if the key under which the pages look changes.
  const database = new LocalDatabase(DATABASE_NAME, { indexedDB, IDBKeyRange });
  await database.open();
  await persistSyncConfig({ baseUrl: SITE });
  expect(await database.appState.get('serviceWorkerSyncConfig')).toMatchObject({ value: { baseUrl: SITE } });
});

function load(path: string): Promise<Response> {
  return cacheFirstAsset(new Request(SITE + path), ASSET_CACHE);
}

/**
 * Drops the origin and the query of a request but takes a string as it is, so these caches can't
 * tell `?v=1` from `?v=2` in requests.
 */
function pathOf(key: Request | string): string {
  return typeof key === 'string' ? key : new URL(key.url).pathname;
}

function html(page: string): Response {
  // The odd capitals check that a page is recognised whatever the case of its content type.
  return new Response(page, { headers: { 'Content-Type': 'Text/HTML; charset=utf-8' } });
}

function script(): Response {
  return new Response('export {}', { headers: { 'Content-Type': 'text/javascript' } });
}
