/*
 * Runs the site over a real temporary folder and checks status, body, cache rule and frame header
 * for each path. The secret lies beside the client's folder, so a path that climbs out by one
 * level would reach it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { createSite } from './site.ts';

const folder = mkdtempSync(join(tmpdir(), 'site-'));
const client = join(folder, 'client');
mkdirSync(join(client, 'assets'), { recursive: true });
writeFileSync(join(folder, 'secret.txt'), 'secret');
// Each file holds its own name, so the body of a reply tells which file was served.
for (const file of ['index.html', 'sw.js', 'manifest.webmanifest', 'assets/app-1a2b.js', 'favicon.svg']) {
  writeFileSync(join(client, file), file);
}
afterAll(() => rmSync(folder, { recursive: true }));

const never = 'no-cache, no-store, must-revalidate';
const forever = 'public, max-age=31536000, immutable';

// The last row decodes to "/../secret.txt", which is refused as a file and gets the shell page
// like an unknown route.
it.each([
  ['/', 200, 'index.html', never],
  ['/clientes/123?a=1', 200, 'index.html', never],
  ['/sw.js', 200, 'sw.js', never],
  ['/manifest.webmanifest', 200, 'manifest.webmanifest', never],
  ['/assets/app-1a2b.js', 200, 'assets/app-1a2b.js', forever],
  ['/assets/app-of-yesterday.js', 404, 'Arquivo não encontrado.', null],
  ['/favicon.svg', 200, 'favicon.svg', 'no-cache'],
  ['/..%2Fsecret.txt', 200, 'index.html', never],
])('answers %s', async (path, status, content, cacheControl) => {
  const reply = await createSite(client)(new Request(`http://localhost${path}`));
  expect([reply.status, await reply.text()]).toEqual([status, content]);
  expect(reply.headers.get('Cache-Control')).toBe(cacheControl);
  expect(reply.headers.get('X-Frame-Options')).toBe('DENY');
});
