/** Where the clinic's server answers under the application's own address. */
const SERVER_PATH = '/__sync_api__/';

/**
 * What the clinic's server answers is for whoever holds the device's key. A kept copy would open for anybody, after a
 * change of clinic too, and a web page that was uploaded as a picture would run as part of the application.
 */
export function isForClinicAlone(request: Request): boolean {
  return new URL(request.url).pathname.startsWith(SERVER_PATH) || request.headers.has('X-Device-Key');
}

/** Earlier versions kept them. */
export async function forgetClinicFiles(): Promise<void> {
  for (const name of await caches.keys()) {
    const cache = await caches.open(name);
    const requests = (await cache.keys()).filter(isForClinicAlone);
    await Promise.all(requests.map((request) => cache.delete(request)));
  }
}
