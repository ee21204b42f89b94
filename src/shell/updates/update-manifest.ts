import { optionalString, storedFields } from '@/lib/values.ts';
import { httpFetch } from '@/platform/http.ts';
import { withTimeout } from '@/platform/time-limit.ts';

declare global {
  interface ImportMetaEnv {
    /** The bare domain of the site that publishes the Android application. */
    readonly VITE_UPDATE_HOST?: string;
  }
}

/** What the update site publishes about the newest package of the Android application. */
export interface UpdateManifest {
  versionCode: number;
  versionName: string;
  apkUrl: string;
  /** Zero when unknown. */
  sizeBytes: number;
  notes: string;
}

// The name given to builds without the setting can never exist: nobody can buy it and publish packages there.
const UPDATE_HOST = import.meta.env.VITE_UPDATE_HOST?.trim() || 'ostrel-vidoda.invalid';
const ALLOWED_INSTALLER_HOSTS = [UPDATE_HOST, `www.${UPDATE_HOST}`];
const UPDATE_MANIFEST_URL = `https://${UPDATE_HOST}/downloads/latest.json`;
const UPDATE_MANIFEST_TIMEOUT_MS = 8_000;

export const INSTALLER_DOWNLOAD_URL = `https://${UPDATE_HOST}/downloads/ostrel-vidoda.apk`;

/** Null on any failure: the next check asks again. */
export async function fetchUpdateManifest(): Promise<UpdateManifest | null> {
  const request = new AbortController();
  const reading = httpFetch(`${UPDATE_MANIFEST_URL}?t=${Date.now()}`, {
    cache: 'no-store',
    signal: request.signal,
  }).then((response) => (response.ok ? response.json() : null));
  try {
    const answer: unknown = await withTimeout(reading, UPDATE_MANIFEST_TIMEOUT_MS, 'Sem resposta.', () =>
      request.abort(),
    );
    return parseUpdateManifest(answer);
  } catch {
    return null;
  }
}

function parseUpdateManifest(value: unknown): UpdateManifest | null {
  const stored = storedFields<UpdateManifest>(value);
  const apkUrl = optionalString(stored.apkUrl)?.trim() ?? '';
  if (!isPositiveInteger(stored.versionCode) || !isAllowedInstallerUrl(apkUrl)) return null;
  return {
    versionCode: stored.versionCode,
    versionName: optionalString(stored.versionName)?.trim() || String(stored.versionCode),
    apkUrl,
    sizeBytes: isPositiveInteger(stored.sizeBytes) ? stored.sizeBytes : 0,
    notes: optionalString(stored.notes) ?? '',
  };
}

/** The package is installed on the clinic's devices: it may come from the update site only. */
function isAllowedInstallerUrl(text: string): boolean {
  const url = URL.canParse(text) ? new URL(text) : null;
  return url?.protocol === 'https:' && ALLOWED_INSTALLER_HOSTS.includes(url.host);
}

function isPositiveInteger(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) > 0;
}
