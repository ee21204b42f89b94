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
  const versions = names.flatMap((name) => name.match(/^oeq-v\d+/)?.[0] ?? []);
  const previous =
    versions
      .filter((version) => version !== CACHE_VERSION)
      .sort((one, other) => one.localeCompare(other, 'en', { numeric: true }))
      .at(-1) ?? CACHE_VERSION;
  const kept = [CACHE_VERSION, previous].flatMap((version) => [`${version}-shell`, `${version}-assets`]);
  await Promise.all(names.filter((name) => !kept.includes(name)).map((name) => caches.delete(name)));
}
