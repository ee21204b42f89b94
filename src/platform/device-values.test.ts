/*
 * Checks what the device keeps in its string storage, and how the string store beneath it behaves
 * when that storage refuses or another tab changes it. Each test stubs the storage for itself;
 * writing to the stub directly goes round the trimming and the store's own memory.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, expect, it, vi } from 'vitest';
import {
  DEVICE_ID_STORAGE_KEY,
  DEVICE_KEY_STORAGE_KEY,
  getOrCreateDeviceId,
  hasLocalDeviceKey,
  readLocalDeviceKey,
  setDeviceKey,
} from './device-values.ts';
import { readPersistentString, safePersistentStore, writePersistentString } from './string-store.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

it('never replaces the device key with a blank one', () => {
  const storage = stubStringStorage();
  expect(setDeviceKey(' chave ')).toBe(true);
  // Refused before anything is written, so the earlier key is still there, trimmed, on the next
  // line.
  expect(setDeviceKey('  ')).toBe(false);
  expect(readLocalDeviceKey()).toBe('chave');
  // A blank that got into the storage by another way counts as no key when read.
  storage.set(DEVICE_KEY_STORAGE_KEY, '  ');
  expect(hasLocalDeviceKey()).toBe(false);
});

it('keeps the device id, whoever made it', () => {
  const storage = stubStringStorage();
  const created = getOrCreateDeviceId();
  expect(getOrCreateDeviceId()).toBe(created);
  // Ids made here begin with `device_`; this one has a hyphen and is kept all the same.
  storage.set(DEVICE_ID_STORAGE_KEY, 'device-1b4e28ba');
  expect(getOrCreateDeviceId()).toBe('device-1b4e28ba');
});

it('works on where the browser forbids its storage', () => {
  const refuse = () => {
    throw new DOMException('denied', 'SecurityError');
  };
  // Every access throws, reading included. The id is still created, though it can't be stored.
  vi.stubGlobal('localStorage', { getItem: refuse, setItem: refuse, removeItem: refuse });
  expect(getOrCreateDeviceId()).toMatch(/^device_/);
  expect(writePersistentString('filters', 'a')).toBe(false);
  expect(readPersistentString('filters')).toBeNull();
  // Unlike the plain write above, this store gives the value back although the storage took
  // nothing.
  safePersistentStore.setItem('filters', 'a');
  expect(safePersistentStore.getItem('filters')).toBe('a');
});

it('prefers what another tab stored to what this one remembers', () => {
  const storage = stubStringStorage();
  safePersistentStore.setItem('filters', 'mine');
  // Written past the store, as another tab would do it.
  storage.set('filters', 'theirs');
  expect(safePersistentStore.getItem('filters')).toBe('theirs');
});
