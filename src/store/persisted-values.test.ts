/*
 * Runs `PersistedValues` over the stores of a test clinic. `hydrateFoundationCache` has to read
 * the rows first; the readers then answer without waiting, from what is kept in memory.
 */
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { defaultAnimalCatalogs } from '@/patients/model/animal-catalogs.ts';
import { PersistedValues, STORAGE_KEYS } from './persisted-values.ts';

async function openValues() {
  const stores = await openTestClinic();
  return { stores, values: new PersistedValues(stores) };
}

it('gives usable values whatever lies in the rows', async () => {
  const { stores, values } = await openValues();
  await stores.appStateKV.put('syncSummary', { pendingCount: '3', failedCount: 2 });
  await stores.appStateKV.put('syncCursor', { page: 4 });
  await stores.catalogsKV.put('main', { breeds: [] });
  await values.hydrateFoundationCache();

  // The count stored as text becomes 0, not 3, while the valid one beside it survives.
  expect(values.readSyncSummary()).toMatchObject({ pendingCount: 0, failedCount: 2 });
  expect(values.readSyncCursor()).toBe('');
  // An empty list counts as a value and stays; only the missing `species` comes from the defaults.
  const catalogs = values.readPersistedValue(STORAGE_KEYS.catalogs, defaultAnimalCatalogs());
  expect(catalogs).toMatchObject({ breeds: [], species: ['Equino'] });
});

it('keeps what is written while the rows are being read', async () => {
  const { values } = await openValues();
  await values.writeSyncCursor('41');
  const reading = values.hydrateFoundationCache();
  // Begun before the reading ends: a late "41" from the row must not displace it.
  const writing = values.writeSyncCursor('42');
  await Promise.all([reading, writing]);
  expect(values.readSyncCursor()).toBe('42');
});
