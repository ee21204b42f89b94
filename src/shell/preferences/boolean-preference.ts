/*
 * Keeps yes-or-no settings as the strings "true" and "false" under the given key. Anything else,
 * or nothing stored, reads as false.
 */
import { readPersistentString, writePersistentString } from '@/platform/string-store.ts';

export const SIDEBAR_COLLAPSED_KEY = 'erp.sidebar.collapsed';
export const RAIL_PINNED_KEY = 'erp.navigation.railPinned';

export function readBooleanPreference(key: string): boolean {
  return readPersistentString(key) === 'true';
}

export function writeBooleanPreference(key: string, value: boolean): void {
  writePersistentString(key, String(value));
}
