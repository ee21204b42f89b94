import Dexie from 'dexie';
import { DATABASE_NAME, getDatabase, isDatabaseCreated, LocalDatabase, setDatabase } from './database.ts';
import { loadIndexedDb, readStoredVersion } from './indexed-db.ts';
import { UPGRADE_REPAIRS } from './upgrade-repairs.ts';
import { declareUpgrades } from './upgrades/declare-upgrades.ts';

let opening: Promise<LocalDatabase> | null = null;

/** Windows of ours make way for an upgrade at once; those of the first versions have to be closed by hand. */
const BLOCKED_PATIENCE_MS = 3_000;

/** Opens the database, bringing an older one up to date; `onBlocked` hears that another window is in the way. */
export function initializeDatabase(onBlocked = () => {}): Promise<LocalDatabase> {
  opening ??= openDatabase(onBlocked).finally(() => {
    opening = null;
  });
  return opening;
}

/** Whether this page brought an older database up to date. */
export function hasUpgradedData(): boolean {
  return isDatabaseCreated() && getDatabase().knowsEarlierVersions;
}

async function openDatabase(onBlocked: () => void): Promise<LocalDatabase> {
  const runtime = await loadIndexedDb();
  if (!isDatabaseCreated()) {
    setDatabase(new LocalDatabase(DATABASE_NAME, runtime));
    askToKeepData();
  }
  const database = getDatabase();
  database.assertNotTakenOver();
  if (database.isOpen()) return database;
  // Asked first: to a later version, Dexie would give back the tables and indexes that it dropped.
  database.refuseNewer(await readStoredVersion(DATABASE_NAME));
  let patience: ReturnType<typeof setTimeout> | undefined;
  const wait = () => {
    patience = setTimeout(onBlocked, BLOCKED_PATIENCE_MS);
  };
  database.on('blocked', wait);
  try {
    await openWithUpgrades(database);
  } finally {
    clearTimeout(patience);
    database.on('blocked').unsubscribe(wait);
  }
  return database;
}

async function openWithUpgrades(database: LocalDatabase): Promise<void> {
  try {
    await database.open();
  } catch (error) {
    const isOlder = error instanceof Dexie.UpgradeError && !database.knowsEarlierVersions;
    if (!isOlder) throw error;
    declareUpgrades(database, UPGRADE_REPAIRS);
    await database.open();
  }
}

/** Without this the browser may clear a clinic's records when the disk runs full. A refusal changes nothing. */
function askToKeepData(): void {
  globalThis.navigator?.storage?.persist?.().catch(() => false);
}
