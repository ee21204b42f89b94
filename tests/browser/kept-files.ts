import { readFileSync } from 'node:fs';
import { expect, type Page } from '@playwright/test';

/** Of the built application. */
export function listBuildFiles(): string[] {
  return JSON.parse(readFileSync('dist/client/build-files.json', 'utf8'));
}

/** The device keeps them one after the other, in the first moments of its first use. */
export async function waitForKeptFiles(page: Page): Promise<void> {
  const files = listBuildFiles();
  await expect.poll(() => countKept(page, files), { timeout: 30_000 }).toBe(files.length);
}

function countKept(page: Page, files: readonly string[]): Promise<number> {
  return page.evaluate(async (paths) => {
    const kept = await Promise.all(paths.map((path) => caches.match(path)));
    return kept.filter(Boolean).length;
  }, files);
}
