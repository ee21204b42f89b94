import { APP_VERSION } from '@/platform/build-identity.ts';
import {
  DEVICE_ID_STORAGE_KEY,
  DEVICE_KEY_STORAGE_KEY,
  readLocalDeviceKey,
} from '@/platform/device-values.ts';
import { readPersistentString, readSessionString } from '@/platform/string-store.ts';

/** The credential that the server issued to this device; one put into the tab's own store holds for that tab. */
export function getDeviceKey(): string | null {
  return readSessionString(DEVICE_KEY_STORAGE_KEY)?.trim() || readLocalDeviceKey();
}

export function hasDeviceKey(): boolean {
  return getDeviceKey() !== null;
}

export function getDeviceId(): string | null {
  return readPersistentString(DEVICE_ID_STORAGE_KEY)?.trim() || null;
}

/** Only for the clinic's own servers: these headers let whoever receives them act as this device. */
export function buildSyncApiHeaders(init: RequestInit): Headers {
  const headers = buildPublicHeaders(init);
  const deviceKey = getDeviceKey();
  const deviceId = getDeviceId();
  if (deviceKey !== null) headers.set('X-Device-Key', deviceKey);
  if (deviceId !== null) headers.set('X-Device-Id', deviceId);
  return headers;
}

export function buildPublicHeaders({ headers: given, body }: RequestInit): Headers {
  const headers = new Headers(given);
  headers.set('X-App-Version', APP_VERSION);
  const isText = typeof body === 'string' || body instanceof Blob || body instanceof URLSearchParams;
  if (isText && !headers.has('Content-Type')) headers.set('Content-Type', 'application/json');
  return headers;
}
