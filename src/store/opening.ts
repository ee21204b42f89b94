import Dexie from 'dexie';
import { DATABASE_NAME, getDatabase, isDatabaseCreated, LocalDatabase, setDatabase } from './database.ts';
import { loadIndexedDb, readStoredVersion } from './indexed-db.ts';
import { UPGRADE_REPAIRS } from './upgrade-repairs.ts';
import { declareUpgrades } from './upgrades/declare-upgrades.ts';

let opening: Promise<LocalDatabase> | null = null;

/** Opens the database, bringing an older one up to date. */
export function initializeDatabase(): Promise<LocalDatabase> {
  opening ??= openDatabase().finally(() => {
    opening = null;
  });
  return opening;
}

async function openDatabase(): Promise<LocalDatabase> {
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
  await openWithUpgrades(database);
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
