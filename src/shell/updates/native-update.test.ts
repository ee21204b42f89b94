/*
 * Checks with a stubbed native shell, storage and `fetch` which packages are offered, that a
 * declined version stays away, and what an attempted installation answers. The stubbed `fetch`
 * reads `manifest` at each call, so a test changes what the site publishes by assigning to it
 * before the next check.
 */
import { stubNativeShell } from '@tests/support/native-shell.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { checkForNativeUpdate, dismissUpdateVersion, downloadAndInstallUpdate } from './native-update.ts';

const SITE = 'https://ostrel-vidoda.invalid';
/**
 * Has to match the version that the stubbed shell reports, as the first test expects it back.
 */
const INSTALLED = 41;
/**
 * The blank name gives way to the version code as text, '43', and the spaces around the address
 * are trimmed off.
 */
const published = { versionCode: 43, versionName: ' ', apkUrl: ` ${SITE}/downloads/ostrel-vidoda.apk ` };
let manifest: object;

beforeEach(() => {
  stubStringStorage();
  stubNativeShell();
  manifest = published;
  vi.stubGlobal('fetch', async () => Response.json(manifest));
});

afterEach(() => {
  vi.unstubAllGlobals();
});

it('offers a newer package until the user declines it', async () => {
  expect(await checkForNativeUpdate()).toMatchObject({
    installedVersionCode: INSTALLED,
    versionName: '43',
    apkUrl: `${SITE}/downloads/ostrel-vidoda.apk`,
  });
  dismissUpdateVersion(43);
  expect(await checkForNativeUpdate()).toBeNull();
  // The version known by now is max(41, 43) = 43, so 44 is the lowest one offered.
  manifest = { ...published, versionCode: 44 };
  expect(await checkForNativeUpdate()).toMatchObject({ versionCode: 44 });
});

it.each([
  ['of the installed version', { versionCode: INSTALLED }],
  ['of no whole version', { versionCode: 43.5 }],
  ['of a version in text', { versionCode: '43' }],
  ['from another site', { apkUrl: 'https://example.com/ostrel-vidoda.apk' }],
  ['over an open connection', { apkUrl: 'http://ostrel-vidoda.invalid/ostrel-vidoda.apk' }],
  ['from nowhere', { apkUrl: 'ostrel-vidoda.apk' }],
])('offers no package %s', async (_reason, known) => {
  // Each case spoils one field of a valid manifest, so that field alone accounts for the refusal.
  manifest = { ...published, ...known };
  expect(await checkForNativeUpdate()).toBeNull();
});

it('tells why a package could not be installed', async () => {
  const { plugins, installed } = stubNativeShell();
  expect(await downloadAndInstallUpdate(SITE)).toBe('');
  expect(installed).toEqual([SITE]);
  delete plugins.OstUpdate;
  expect(await downloadAndInstallUpdate(SITE)).toBe('Atualização disponível apenas no aplicativo.');
});
