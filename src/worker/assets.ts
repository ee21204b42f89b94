const HASHED_ASSET_PATTERN = /\/assets\/[^/]+-[\w-]{8,}\.(?:m?js|css|wasm|woff2?)$/;
/** Files that a library asks for by their own names: the folder's name has the version. */
const VERSIONED_FOLDER_PATTERN = /\/assets\/[\w-]+-[\d.]+\/[^/]+\.(?:m?js|wasm|ttf)$/;
const EXECUTABLE_ASSET_PATTERN = /\.(?:m?js|css|wasm|woff2?|ttf)$/;
const STATIC_MEDIA_PATTERN = /\.(?:svg|png|jpe?g|webp|ico)$/;

export function isKeptAsset(path: string): boolean {
  return [HASHED_ASSET_PATTERN, VERSIONED_FOLDER_PATTERN, STATIC_MEDIA_PATTERN].some((kept) =>
    kept.test(path),
  );
}

/** After an update, the page and the copy of it for later need the same files at the same moment. */
const underway = new Map<string, Promise<Response>>();

/** These files never change under the same name, so a kept copy needs no question to the network. */
export async function cacheFirstAsset(request: Request, cacheName: string): Promise<Response> {
  const kept = await findKept(request);
  if (kept) return kept;
  const { url } = request;
  const fetched = underway.get(url) ?? fetchAsset(request, cacheName).finally(() => underway.delete(url));
  underway.set(url, fetched);
  return (await fetched).clone();
}

async function fetchAsset(request: Request, cacheName: string): Promise<Response> {
  try {
    // Without the signal of the page that asked first: leaving it must not take the file from the others.
    const response = await fetch(request, { cache: 'reload', signal: null });
    if (!response.ok) return response;
    if (!isValidAssetResponse(request, response)) return refuse(502, 'Asset inválido no deploy ativo.');
    const cache = await caches.open(cacheName);
    // A full disk must not keep the page from loading.
    await cache.put(request, response.clone()).catch(() => {});
    return response;
  } catch {
    // An icon of another version is better than none.
    const similar = await findKept(request, { ignoreSearch: true });
    return similar ?? refuse(503, 'Asset indisponível offline.');
  }
}

export async function findKept(request: Request, options?: CacheQueryOptions): Promise<Response | null> {
  const kept = await caches.match(request, options);
  return kept && isValidAssetResponse(request, kept) ? kept : null;
}

export function isHtmlResponse(response: Response): boolean {
  return response.headers.get('Content-Type')?.toLowerCase().includes('text/html') ?? false;
}

/** After a deployment some hosts answer the name of a script that is gone with a page. */
function isValidAssetResponse(request: Request, response: Response): boolean {
  return !(EXECUTABLE_ASSET_PATTERN.test(new URL(request.url).pathname) && isHtmlResponse(response));
}

export function refuse(status: number, text: string): Response {
  return new Response(text, {
    status,
    headers: {
      'Content-Type': 'text/plain; charset=utf-8',
      'Cache-Control': 'no-store',
      'X-Content-Type-Options': 'nosniff',
    },
  });
}
