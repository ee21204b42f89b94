import { createHash } from 'node:crypto';
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type BrowserContext, chromium } from '@playwright/test';
import { buildPageScript } from './page-script.ts';

type ContextOptions = NonNullable<Parameters<typeof chromium.launchPersistentContext>[1]>;

const CACHE_FOLDER = '.cache/sample-clinic';
const PROFILE = join(CACHE_FOLDER, 'profile');
/** Names the script that filled the profile: another one may make another clinic. */
const FINGERPRINT = join(CACHE_FOLDER, 'fingerprint');

/**
 * Keeps a browser profile with the sample clinic in the database of `origin`. Writing ten years of records
 * takes minutes, so it happens once.
 */
export async function prepareClinicProfile(origin: string): Promise<void> {
  const script = await buildPageScript('tests/support/clinic-browser/load-page.ts');
  const fingerprint = createHash('sha256').update(origin).update(script).digest('hex');
  if (existsSync(FINGERPRINT) && readFileSync(FINGERPRINT, 'utf8') === fingerprint) return;
  console.log('Filling the sample clinic. This takes some minutes, the first time only.');
  rmSync(CACHE_FOLDER, { recursive: true, force: true });
  const context = await launch(PROFILE);
  const page = await openEmptyPage(context, origin);
  await page.addScriptTag({ content: script });
  await page.evaluate('testPage.loadSampleClinic()');
  await context.close();
  writeFileSync(FINGERPRINT, fingerprint);
}

/** A page that has the application's database but not the application. */
export async function openEmptyPage(context: BrowserContext, origin: string) {
  const address = `${origin}/empty-page`;
  await context.route(address, (route) => route.fulfill({ contentType: 'text/html', body: '<body>' }));
  const page = await context.newPage();
  await page.goto(address);
  return page;
}

/** Runs `work` in a browser of its own with the sample clinic, and forgets what it changed. */
export async function withClinicBrowser(
  options: ContextOptions,
  work: (context: BrowserContext) => Promise<void>,
): Promise<void> {
  const profile = mkdtempSync(`${CACHE_FOLDER}-copy-`);
  cpSync(PROFILE, profile, { recursive: true });
  const context = await launch(profile, options);
  try {
    await work(context);
  } finally {
    await context.close();
    rmSync(profile, { recursive: true, force: true });
  }
}

function launch(profile: string, options: ContextOptions = {}): Promise<BrowserContext> {
  const executablePath = process.env['CHROMIUM_PATH'];
  return chromium.launchPersistentContext(profile, {
    locale: 'pt-BR',
    timezoneId: 'America/Sao_Paulo',
    ...(executablePath && { executablePath }),
    ...options,
  });
}
