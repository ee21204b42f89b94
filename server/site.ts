/*
 * Answers requests from the built client's folder. The address is decoded to a path, the file is
 * read if it lies inside the folder, and the reply gets its type, cache rule and security headers.
 * A path without a file gets the shell page, so that the client can show its own routes, except
 * under "/assets/", where it gets a 404.
 */
import { readFile } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.png': 'image/png',
  '.ttf': 'font/ttf',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
};

/** Inline scripts set the theme before the first paint and print; the sync server may be any HTTPS address. */
export const SECURITY_HEADERS = {
  'X-Frame-Options': 'DENY',
  'Referrer-Policy': 'strict-origin-when-cross-origin',
  'X-Content-Type-Options': 'nosniff',
  'Strict-Transport-Security': 'max-age=63072000; includeSubDomains',
  'Content-Security-Policy': [
    "default-src 'self'",
    "base-uri 'self'",
    "object-src 'none'",
    "frame-ancestors 'none'",
    "form-action 'self'",
    "script-src 'self' 'wasm-unsafe-eval' 'unsafe-inline'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: https:",
    "font-src 'self' data:",
    "connect-src 'self' https: blob: data:",
    "worker-src 'self' blob:",
    "manifest-src 'self'",
  ].join('; '),
};

const SHELL_PAGE = '/index.html';
const WORKER = '/sw.js';
const NEVER_CACHED = [SHELL_PAGE, WORKER, '/manifest.webmanifest'];

/** Hosts the built client from a folder. */
export function createSite(clientFolder: string): (request: Request) => Promise<Response> {
  // An absolute folder is needed for the prefix check in read: join turns "./client" into
  // "client", which would no longer match.
  const folder = resolve(clientFolder);
  return async (request) => {
    const path = pathOf(request);
    const content = await read(folder, path);
    // An empty file still counts as found, since a byte array of length 0 is truthy; only null
    // leads on to the shell page.
    if (content) return respond(path, content);
    const isMissingAsset = path.startsWith('/assets/');
    const shellPage = isMissingAsset ? null : await read(folder, SHELL_PAGE);
    // Passing the shell's own path matters: "/clientes/123" has no extension and would go out as a
    // plain byte stream.
    if (shellPage) return respond(SHELL_PAGE, shellPage);
    return new Response('Arquivo não encontrado.', { status: 404, headers: SECURITY_HEADERS });
  };
}

function respond(path: string, content: Uint8Array): Response {
  const extension = extname(path);
  const headers = new Headers(SECURITY_HEADERS);
  headers.set('Content-Type', CONTENT_TYPES[extension] ?? 'application/octet-stream');
  headers.set('Cache-Control', cacheControlOf(path, extension));
  if (path === WORKER) headers.set('Service-Worker-Allowed', '/');
  return new Response(new Uint8Array(content), { headers });
}

function cacheControlOf(path: string, extension: string): string {
  // This comes before the test of extensions, because "/sw.js" would otherwise be kept for a year
  // as a versioned script.
  if (NEVER_CACHED.includes(path)) return 'no-cache, no-store, must-revalidate';
  const isVersioned = path.startsWith('/assets/') || ['.js', '.mjs', '.css'].includes(extension);
  return isVersioned ? 'public, max-age=31536000, immutable' : 'no-cache';
}

function pathOf(request: Request): string {
  const { pathname } = new URL(request.url);
  try {
    // Malformed escapes such as "%zz" make the decoding throw; the path is then used as it came.
    return decodeURIComponent(pathname);
  } catch {
    return pathname;
  }
}

/** An encoded "../" survives the reading of the address, so the folder is checked again here. */
async function read(folder: string, path: string): Promise<Uint8Array | null> {
  const file = join(folder, path);
  // The separator keeps out neighbours: "/srv/client-old/a" begins with "/srv/client" but not with
  // "/srv/client/". The path "/" passes, then fails to be read as a file and so ends at the shell
  // page.
  if (!file.startsWith(folder + sep)) return null;
  try {
    return await readFile(file);
  } catch {
    return null;
  }
}
