import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from '@playwright/test';
import { APPLICATION } from './address.ts';
import { buildPageScript } from './page-script.ts';

declare const testPage: typeof import('./load-page.ts');

type BrowserOptions = NonNullable<Parameters<typeof chromium.launchPersistentContext>[1]>;

const CACHE_FOLDER = '.cache/sample-clinic';
const PROFILE = join(CACHE_FOLDER, 'profile');
const FINGERPRINT = join(CACHE_FOLDER, 'fingerprint');
const COPIES = '.cache/sample-clinic-copies';
const GENERATOR = 'tests/support/clinic';

/** Makes a browser profile that holds the sample clinic. Ten years of records take minutes, so it is kept. */
export async function prepareClinicProfile(): Promise<void> {
  // A run that was interrupted leaves hundreds of megabytes.
  rmSync(COPIES, { recursive: true, force: true });
  mkdirSync(COPIES, { recursive: true });
  const fingerprint = hashSources();
  if (existsSync(FINGERPRINT) && readFileSync(FINGERPRINT, 'utf8') === fingerprint) return;
  console.log('Filling the sample clinic. This takes some minutes, the first time only.');
  rmSync(CACHE_FOLDER, { recursive: true, force: true });
  const context = await launch(PROFILE);
  const page = await openScriptPage(context, 'tests/support/clinic-browser/load-page.ts');
  await page.evaluate(() => testPage.loadTenYearClinic());
  await context.close();
  writeFileSync(FINGERPRINT, fingerprint);
}

/** Another generator or other tables make another clinic, and another address doesn't find it. */
function hashSources(): string {
  const generator = readdirSync(GENERATOR).sort();
  const hash = createHash('sha256').update(APPLICATION);
  for (const file of [...generator.map((name) => join(GENERATOR, name)), 'src/store/tables.ts']) {
    hash.update(readFileSync(file));
  }
  return hash.digest('hex');
}

/** A page with the application's database and a script of the tests, but without the application. */
export async function openScriptPage(
  context: BrowserContext,
  entry: string,
  origin = APPLICATION,
): Promise<Page> {
  const address = `${origin}/empty-page`;
  await context.route(address, (route) => route.fulfill({ contentType: 'text/html', body: '<body>' }));
  const page = await context.newPage();
  await page.goto(address);
  await page.addScriptTag({ content: await buildPageScript(entry) });
  return page;
}

/** Runs `work` in a browser of its own with the sample clinic, and forgets what it changed there. */
export async function withClinicBrowser(
  options: BrowserOptions,
  work: (context: BrowserContext) => Promise<void>,
): Promise<void> {
  await withProfile(options, work, (profile) => cpSync(PROFILE, profile, { recursive: true }));
}

/** Runs `work` on a device that knows no clinic. A private window would keep the database in memory. */
export async function withNewBrowser(work: (context: BrowserContext) => Promise<void>): Promise<void> {
  await withProfile({}, work);
}

async function withProfile(
  options: BrowserOptions,
  work: (context: BrowserContext) => Promise<void>,
  fill: (profile: string) => void = () => {},
): Promise<void> {
  const profile = mkdtempSync(join(COPIES, 'profile-'));
  fill(profile);
  const context = await launch(profile, { baseURL: APPLICATION, ...options });
  try {
    await work(context);
  } finally {
    await context.close();
    rmSync(profile, { recursive: true, force: true });
  }
}

function launch(profile: string, options: BrowserOptions = {}): Promise<BrowserContext> {
  const executablePath = process.env['CHROMIUM_PATH'];
  return chromium.launchPersistentContext(profile, {
    locale: 'pt-BR',
    timezoneId: 'America/Sao_Paulo',
    ...(executablePath && { executablePath }),
    ...options,
  });
}
