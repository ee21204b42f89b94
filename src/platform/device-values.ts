import { createId } from '@/lib/ids.ts';
import { readPersistentString, removePersistentString, writePersistentString } from './string-store.ts';

/** The credential that the clinic's server issued to this installation. */
export const DEVICE_KEY_STORAGE_KEY = 'erp:sync:device-key';
/** Whom the key was issued to: the server takes whatever comes with it for this person's. */
const DEVICE_KEY_USER_STORAGE_KEY = 'erp:sync:device-key-user';
export const DEVICE_ID_STORAGE_KEY = 'erp:sync:device-id';
/** The clinic whose data this installation holds. */
export const TENANT_ID_STORAGE_KEY = 'erp:sync:tenant-id';

export function readLocalDeviceKey(): string | null {
  return readTrimmed(DEVICE_KEY_STORAGE_KEY);
}

export function hasLocalDeviceKey(): boolean {
  return readLocalDeviceKey() !== null;
}

export function setDeviceKey(key: string, userId = ''): boolean {
  return (
    writeTrimmed(DEVICE_KEY_STORAGE_KEY, key) && writePersistentString(DEVICE_KEY_USER_STORAGE_KEY, userId)
  );
}

/** Keys from before their owner was noted count as somebody else's. */
export function isDeviceKeyOf(userId: string): boolean {
  return hasLocalDeviceKey() && readPersistentString(DEVICE_KEY_USER_STORAGE_KEY) === userId;
}

export function clearDeviceKey(): void {
  removePersistentString(DEVICE_KEY_STORAGE_KEY);
}

/** An id stored earlier stays, whatever its form: the server knows the device by it. */
export function getOrCreateDeviceId(): string {
  const stored = readTrimmed(DEVICE_ID_STORAGE_KEY);
  if (stored !== null) return stored;
  const created = createId('device');
  writePersistentString(DEVICE_ID_STORAGE_KEY, created);
  return created;
}

export function getStoredTenantId(): string | null {
  return readTrimmed(TENANT_ID_STORAGE_KEY);
}

export function setStoredTenantId(id: string): void {
  writeTrimmed(TENANT_ID_STORAGE_KEY, id);
}

/** Whether the clinic's server knows this installation, also after it has withdrawn the key. */
export function isLinkedToServer(): boolean {
  return hasLocalDeviceKey() || getStoredTenantId() !== null;
}

function readTrimmed(key: string): string | null {
  return readPersistentString(key)?.trim() || null;
}

function writeTrimmed(key: string, text: string): boolean {
  const trimmed = text.trim();
  return trimmed !== '' && writePersistentString(key, trimmed);
}
