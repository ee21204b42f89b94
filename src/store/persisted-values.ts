import { type CompanyProfile, normalizeCompanyProfile } from '@/admin/model/company-profile.ts';
import { textOr } from '@/lib/stored-values.ts';
import { type AnimalCatalogs, normalizeAnimalCatalogs } from '@/patients/model/animal-catalogs.ts';
import { createEmptySyncSummary, normalizeSyncSummary, type SyncSummary } from '@/sync/model/sync-summary.ts';
import type { Stores } from './stores.ts';

export const STORAGE_KEYS = {
  empresa: 'oeq.empresa',
  empresaSavedAt: 'oeq.empresa.savedAt',
  catalogs: 'oeq.animais.catalogs',
  syncSummary: 'oeq.sync.summary',
  syncCursor: 'oeq.sync.cursor',
} as const;

interface PersistedTypes {
  'oeq.empresa': CompanyProfile;
  'oeq.empresa.savedAt': string;
  'oeq.animais.catalogs': AnimalCatalogs;
  'oeq.sync.summary': SyncSummary;
  'oeq.sync.cursor': string;
}

type PersistedKey = keyof PersistedTypes;
/** Saving the company also leaves an audit entry and tells the other devices. */
type CompanyKey = 'oeq.empresa' | 'oeq.empresa.savedAt';
type ValueStores = Pick<Stores, 'companyKV' | 'catalogsKV' | 'appStateKV'>;

interface Place<Value> {
  store: keyof ValueStores;
  row: string;
  /** Makes a usable value of whatever lies in the row, also of nothing. */
  read: (stored: unknown) => Value;
}

const PLACES: { readonly [Key in PersistedKey]: Place<PersistedTypes[Key]> } = {
  'oeq.empresa': { store: 'companyKV', row: 'profile', read: normalizeCompanyProfile },
  'oeq.empresa.savedAt': { store: 'companyKV', row: 'savedAt', read: (stored) => textOr(stored) },
  'oeq.animais.catalogs': { store: 'catalogsKV', row: 'main', read: normalizeAnimalCatalogs },
  'oeq.sync.summary': { store: 'appStateKV', row: 'syncSummary', read: normalizeSyncSummary },
  'oeq.sync.cursor': { store: 'appStateKV', row: 'syncCursor', read: (stored) => textOr(stored) },
};

/**
 * The few stored values that screens read without waiting. Most operations are functions of their own, because
 * the sync takes them one by one.
 */
export class PersistedValues {
  private readonly stores: ValueStores;
  private held: Partial<PersistedTypes> = {};

  constructor(stores: ValueStores) {
    this.stores = stores;
  }

  /** Takes all values from their rows again: another window may have written them. */
  readonly hydrateFoundationCache = async (): Promise<void> => {
    const loaded = await Promise.all(Object.values(STORAGE_KEYS).map((key) => this.load(key)));
    for (const hold of loaded) hold();
  };

  readonly readPersistedValue = <Key extends PersistedKey>(
    key: Key,
    fallback: PersistedTypes[Key],
  ): PersistedTypes[Key] => this.held[key] ?? fallback;

  /** Screens have the value at once; its row follows. */
  readonly writePersistedValue = async <Key extends Exclude<PersistedKey, CompanyKey>>(
    key: Key,
    value: PersistedTypes[Key],
  ): Promise<void> => {
    this.hold(key, value);
    await this.persist(key, value);
  };

  readonly readSyncSummary = (): SyncSummary =>
    this.readPersistedValue('oeq.sync.summary', createEmptySyncSummary());

  /** How far this device has read the changes that the server holds; empty before the first. */
  readonly readSyncCursor = (): string => this.readPersistedValue('oeq.sync.cursor', '');

  readonly writeSyncCursor = (cursor: string): Promise<void> =>
    this.writePersistedValue('oeq.sync.cursor', cursor);

  /** For a device that is wiped: the next clinic must find nothing of this one. */
  readonly forgetPersistedValues = (): void => {
    this.held = {};
  };

  hold<Key extends PersistedKey>(key: Key, value: PersistedTypes[Key]): void {
    this.held[key] = value;
  }

  async persist<Key extends PersistedKey>(key: Key, value: PersistedTypes[Key]): Promise<void> {
    const { store, row, read } = PLACES[key];
    await this.stores[store].put(row, read(value));
  }

  /** As it lies in its row, whatever this window holds; null when nothing was stored. */
  readStored(key: PersistedKey): Promise<unknown> {
    const { store, row } = PLACES[key];
    return this.stores[store].get(row);
  }

  private async load<Key extends PersistedKey>(key: Key): Promise<() => void> {
    const heldBefore = this.held[key];
    const stored = await this.readStored(key);
    return () => {
      // What was written while the row was being read is newer than the row.
      if (this.held[key] === heldBefore) this.hold(key, PLACES[key].read(stored));
    };
  }
}
