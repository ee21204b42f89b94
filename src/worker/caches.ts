/** To be raised when the files kept by earlier versions must go, say because their number has grown too large. */
export const CACHE_VERSION = 'oeq-v28';
export const SHELL_CACHE = `${CACHE_VERSION}-shell`;
export const ASSET_CACHE = `${CACHE_VERSION}-assets`;

/**
 * The version before this one stays: pages that are still open load from it, and its shell page serves until a
 * new one has been stored.
 */
export async function deleteOutdatedCaches(): Promise<void> {
  const names = await caches.keys();
  const earlier = names.filter((name) => versionOf(name) !== CACHE_VERSION);
  const previous = earlier.map(versionOf).sort(byNumber).at(-1);
  const outdated = earlier.filter((name) => versionOf(name) !== previous);
  await Promise.all(outdated.map((name) => caches.delete(name)));
}

function versionOf(cacheName: string): string {
  return cacheName.replace(/-(shell|assets)$/, '');
}

function byNumber(one: string, other: string): number {
  return one.localeCompare(other, 'en', { numeric: true });
}
