import { isNativePlatform } from '@/platform/native/bridge.ts';
import { readPageLocation } from '@/platform/page.ts';
import { readPersistentString } from '@/platform/string-store.ts';

declare global {
  interface ImportMetaEnv {
    /** Base of every sync call of this build, when it isn't the default server. */
    readonly VITE_SYNC_API_BASE_URL?: string;
    readonly VITE_SYNC_SERVER_ORIGIN?: string;
  }
}

/**
 * The clinics' central server. The name given to builds without the setting can never exist: a made-up one
 * could be bought, and its owner would be sent the clinics' device keys.
 */
export const DEFAULT_SYNC_SERVER_ORIGIN =
  import.meta.env?.VITE_SYNC_SERVER_ORIGIN?.trim().replace(/\/+$/, '') ||
  'https://sync.ostrel-vidoda.invalid';
export const DEFAULT_AUTH_SERVER_ORIGIN = DEFAULT_SYNC_SERVER_ORIGIN;

/** Local servers forward this path of their own to the central server. */
export const DEV_SYNC_PROXY_PATH = '/__sync_api__';
/** Set by hand on a device whose accounts live on another server. */
export const CANONICAL_AUTH_ORIGIN_KEY = 'erp:canonical-auth-origin';

const LOCAL_ORIGIN = /^http:\/\/(localhost|127\.0\.0\.1|0\.0\.0\.0):/;

/** Fixed for the life of the page. */
export const SYNC_API_BASE_URL = computeSyncApiBaseUrl();

export function computeSyncApiBaseUrl(): string {
  return chooseBaseAddress(configuredSyncBase(), DEFAULT_SYNC_SERVER_ORIGIN, isLocalDevHost());
}

export function computeAuthApiBaseUrl(): string {
  const override = readPersistentString(CANONICAL_AUTH_ORIGIN_KEY) ?? '';
  return chooseBaseAddress(override, DEFAULT_AUTH_SERVER_ORIGIN, isLocalDevHost());
}

export function configuredSyncBase(): string {
  return import.meta.env?.VITE_SYNC_API_BASE_URL ?? '';
}

/** A path of the page's own server leads to the central server only where a local server forwards it. */
export function chooseBaseAddress(configured: string, defaultOrigin: string, isLocalHost: boolean): string {
  const address = configured.trim().replace(/\/+$/, '') || DEV_SYNC_PROXY_PATH;
  return address.startsWith('/') && !isLocalHost ? defaultOrigin : address;
}

/** Wider than the connectivity monitor's own test, which decides only where to probe. */
export function isLocalDevHost(): boolean {
  const location = isNativePlatform() ? null : readPageLocation();
  if (location === null) return false;
  const { hostname, origin } = location;
  return (
    ['localhost', '127.0.0.1', '0.0.0.0'].includes(hostname) ||
    hostname.endsWith('.localhost') ||
    LOCAL_ORIGIN.test(origin)
  );
}

export function joinApiUrl(path: string, base: string): string {
  return path.startsWith('/') ? `${base}${path}` : `${base}/${path}`;
}

export function buildSyncApiUrl(path: string): string {
  return joinApiUrl(path, SYNC_API_BASE_URL);
}
