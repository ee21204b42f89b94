/**
 * Reads facts about the page and subscribes to its service worker, tolerating environments that
 * lack them. Location and user agent become null when unavailable, an empty user agent included;
 * without workers, the subscription's stop function does nothing.
 */
export interface PageLocation {
  hostname: string;
  origin: string;
}

export function readPageLocation(): PageLocation | null {
  try {
    const { hostname, origin } = window.location;
    return { hostname, origin };
  } catch {
    return null;
  }
}

export function getUserAgent(): string | null {
  return globalThis.navigator?.userAgent || null;
}

/** Hears what the background worker posts to this page. */
export function onWorkerMessage(handler: (event: MessageEvent<unknown>) => void): () => void {
  const workers = globalThis.navigator?.serviceWorker;
  if (!workers) return () => {};
  workers.addEventListener('message', handler);
  return () => workers.removeEventListener('message', handler);
}
