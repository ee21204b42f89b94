import Dexie, { type DexieOptions, type Table } from 'dexie';
import { refuse } from '@/lib/refusal.ts';
import type { IndexedDbRuntime } from './indexed-db.ts';
import { DATABASE_SCHEMA, DATABASE_VERSION, type StoreName, type StoreRows } from './tables.ts';

export const DATABASE_NAME = 'OstrelVidoda';

/** What happened to the database outside this tab. */
export type DatabaseTakeover = 'upgraded' | 'deleted';

const TAKEOVER_MESSAGES: Readonly<Record<DatabaseTakeover | 'replaced', string>> = {
  upgraded:
    'Os dados deste aparelho já estão em uma versão mais nova do sistema. Recarregue a página para atualizar.',
  deleted: 'Os dados deste aparelho foram apagados em outra janela do sistema. Recarregue a página.',
  replaced: 'Os dados deste aparelho estão sendo substituídos em outra janela.',
};

type StoreTables = { readonly [Name in StoreName]: Table<StoreRows[Name], string> };
type DatabaseClass<Instance> = new (name: string, options: DexieOptions) => Instance;

const PlainDexie: DatabaseClass<Dexie> = Dexie;
// Dexie adds a member for every declared table; its type can't know them.
const DexieWithTables = PlainDexie as DatabaseClass<Dexie & StoreTables>;

export class LocalDatabase extends DexieWithTables {
  /** Once set, this tab must leave the database alone, or it writes old records among the new ones. */
  takeover: keyof typeof TAKEOVER_MESSAGES | null = null;
  /** Set by `declareUpgrades`. Declaring the history costs 0.1 s, which only an old database needs to pay. */
  knowsEarlierVersions = false;

  constructor(name: string, runtime: IndexedDbRuntime) {
    super(name, { indexedDB: runtime.indexedDB, IDBKeyRange: runtime.IDBKeyRange });
    this.version(DATABASE_VERSION)
      .stores(DATABASE_SCHEMA)
      .upgrade(() => {
        if (!this.knowsEarlierVersions) throw new Dexie.UpgradeError('The upgrade steps are not declared.');
      });
    this.on('ready', () => this.refuseNewer(this.backendDB()?.version), true);
    this.on('versionchange', (event) => {
      const takeover = event.newVersion === null ? 'deleted' : 'upgraded';
      this.leave(takeover);
      for (const listener of takeoverListeners) listener(takeover);
      // Anything else lets Dexie's own handler run, which opens the database again.
      return false;
    });
  }

  assertNotTakenOver(): void {
    if (this.takeover !== null) refuse(TAKEOVER_MESSAGES[this.takeover]);
  }

  /** `storedVersion` as the browser tells it, ten times ours; absent where there is no database yet. */
  refuseNewer(storedVersion = 0): void {
    if (Math.floor(storedVersion / 10) > this.verno) this.leave('upgraded');
    this.assertNotTakenOver();
  }

  leave(takeover: keyof typeof TAKEOVER_MESSAGES): void {
    this.takeover = takeover;
    this.close();
  }
}

type TakeoverListener = (takeover: DatabaseTakeover) => void;
const takeoverListeners = new Set<TakeoverListener>();

/** Tells when another tab has upgraded or deleted the open database; gives the end of the subscription. */
export function onDatabaseTakeover(listener: TakeoverListener): () => void {
  takeoverListeners.add(listener);
  return () => takeoverListeners.delete(listener);
}

let current: LocalDatabase | null = null;

/**
 * For a page beside which another begins to replace all rows. Over a weak connection its reload takes seconds, and what
 * it saved until then would land among the new ones.
 */
export function leaveReplacedDatabase(): void {
  current?.leave('replaced');
}

export function setDatabase(database: LocalDatabase): void {
  current = database;
}

export function isDatabaseCreated(): boolean {
  return current !== null;
}

export function getDatabase(): LocalDatabase {
  if (current === null) {
    throw new Error('[LocalDatabase] Banco não inicializado. Chame initializeDatabase() antes.');
  }
  // A full disk ends the connection, and keeps it from opening again: Dexie would never try a second time.
  const isMeantOpen = current.takeover === null && !current.hasBeenClosed();
  if (isMeantOpen && current.hasFailed()) current.close({ disableAutoOpen: false });
  return current;
}
