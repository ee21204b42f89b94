import { cacheFirstAsset, findKept, isHtmlResponse, refuse } from './assets.ts';
import { ASSET_CACHE, SHELL_CACHE } from './caches.ts';

/** Every address of the application is answered with the same page, so one copy serves them all. */
export const SHELL_PAGE = '/index.html';
const ICON_VERSION = '20260401a';
const IDENTITY_FILES = ['manifest.webmanifest', 'favicon.svg', 'favicon.ico', 'icon-192.png', 'icon-512.png'];
const NETWORK_PATIENCE_MS = 2_000;

const NAMED_ASSET = /(?<=["'])\/assets\/[^"']+(?=["'])/g;

/** Completes whatever goes wrong: a worker without a page to show still relays sync requests. */
export async function installShell(): Promise<void> {
  const cache = await caches.open(SHELL_CACHE);
  await Promise.allSettled([
    fetch('/', { cache: 'reload' }).then(cacheUsableShell),
    ...IDENTITY_FILES.map((file) => cache.add(`/${file}?v=${ICON_VERSION}`)),
  ]);
}

/**
 * For a start, which shows the newest version at once. Without a network the one before goes on serving until all files
 * of the new one are here: whoever drives off right after an update would find no module in it.
 */
export async function cacheUsableShell(response: Response): Promise<void> {
  const kept = await (await readShellPage())?.text();
  // As at most starts, which the search for all files would slow down.
  if (kept === (await response.clone().text())) return;
  if (kept === undefined || (await hasAllFiles())) await cacheShell(response);
}

async function hasAllFiles(): Promise<boolean> {
  const list = await fetch('/build-files.json', { cache: 'no-store' });
  const files: string[] = await list.json();
  const kept = await Promise.all(files.map((file) => caches.match(file)));
  return kept.every(Boolean);
}

/**
 * Stores the page for the next start without a network, once the files that it names are stored as well:
 * without them it would stay white. A page that names none is not the application's.
 */
export async function cacheShell(response: Response): Promise<void> {
  if (!response.ok || !isHtmlResponse(response)) return;
  const page = await response.text();
  const assets = page.match(NAMED_ASSET) ?? [];
  const kept = await Promise.all(assets.map(keepAsset));
  if (kept.length === 0 || !kept.every(Boolean)) return;
  const cache = await caches.open(SHELL_CACHE);
  await cache.put(SHELL_PAGE, new Response(page, { headers: response.headers }));
}

/** False also when the file came but the disk had no room: the page before, which still opens, must stay. */
async function keepAsset(path: string): Promise<boolean> {
  const request = new Request(new URL(path, location.origin));
  await cacheFirstAsset(request, ASSET_CACHE);
  return (await findKept(request)) !== null;
}

/** `reply` is the network's: on a weak connection it can take minutes, and a failing server gives no page. */
export async function networkFirstNavigation(reply: Promise<Response>): Promise<Response> {
  const unanswered = new Promise<null>((resolve) => {
    setTimeout(resolve, NETWORK_PATIENCE_MS, null);
  });
  const response = await Promise.race([reply.catch(() => null), unanswered]);
  if (response && response.status < 500) return response;
  const kept = await readShellPage();
  return kept ?? reply.catch(() => refuse(503, 'Offline — shell indisponível.'));
}

async function readShellPage(): Promise<Response | undefined> {
  const cache = await caches.open(SHELL_CACHE);
  return (await cache.match(SHELL_PAGE)) ?? caches.match(SHELL_PAGE);
}
