export interface IndexedDbRuntime {
  readonly indexedDB: IDBFactory;
  readonly IDBKeyRange: typeof IDBKeyRange;
}

let runtime: IndexedDbRuntime | null = null;
let keptInMemoryOnly = false;

/**
 * The object databases of this runtime, or databases in memory where it has none. Asked for once, so that the
 * records and the files of one application can't end up in two places.
 */
export async function loadIndexedDb(): Promise<IndexedDbRuntime> {
  if (runtime !== null) return runtime;
  if (!globalThis.indexedDB) await installDatabasesInMemory();
  runtime = { indexedDB: globalThis.indexedDB, IDBKeyRange: globalThis.IDBKeyRange };
  return runtime;
}

/** The version of a database before it is opened; nothing where there is none yet or the browser can't tell. */
export async function readStoredVersion(name: string): Promise<number | undefined> {
  const { indexedDB } = await loadIndexedDb();
  const databases = await indexedDB.databases?.().catch(() => []);
  return databases?.find((database) => database.name === name)?.version;
}

async function installDatabasesInMemory(): Promise<void> {
  const memory = await import('fake-indexeddb');
  for (const name of ['indexedDB', 'IDBKeyRange'] as const) {
    Object.defineProperty(globalThis, name, { value: memory[name], configurable: true, writable: true });
  }
  keptInMemoryOnly = true;
}

/** True when nothing outlives the application: the user must know before typing anything in. */
export function isDataKeptInMemoryOnly(): boolean {
  return keptInMemoryOnly;
}
