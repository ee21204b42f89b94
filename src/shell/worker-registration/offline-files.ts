import { hasUpgradedData } from '@/container/index.ts';

const RETRY_MS = 60_000;
const REQUESTS_AT_ONCE = 4;

/**
 * Has the background worker keep every file of the application, so that modules never opened on this device open
 * without a network too. An `import()` would not do: it requests nothing that the page already has.
 */
export async function keepFilesForOffline(): Promise<void> {
  // The version before can no longer open the data.
  if (hasUpgradedData()) await startWithThisVersion().catch(() => {});
  while (!(await fetchMissingFiles().catch(() => false))) {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
  }
}

/** Also without a network: the background worker keeps the page that is asked for by this name. */
async function startWithThisVersion(): Promise<void> {
  const page = await fetch('/index.html', { cache: 'no-store' });
  await page.text();
}

/** False when some are still missing. */
async function fetchMissingFiles(): Promise<boolean> {
  const list = await fetch('/build-files.json', { cache: 'no-store' });
  const files: string[] = await list.json();
  const remaining = files.values();
  const fetchRemaining = async () => {
    for (const file of remaining) {
      if (await caches.match(file)) continue;
      await idleTime();
      const reply = await fetch(file, { priority: 'low' });
      // Left unread, a large file keeps the worker busy, and the next version waits for it.
      await reply.blob();
      if (!reply.ok) return false;
    }
    return true;
  };
  const results = await Promise.all(Array.from({ length: REQUESTS_AT_ONCE }, fetchRemaining));
  if (!results.every(Boolean)) return false;
  await startWithThisVersion();
  return true;
}

/** Soon in any case: the visit may be short. */
function idleTime(): Promise<unknown> {
  return new Promise((resolve) => {
    if ('requestIdleCallback' in window) window.requestIdleCallback(resolve, { timeout: 500 });
    else setTimeout(resolve, 100);
  });
}
