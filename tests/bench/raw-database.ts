/*
 * Reads and writes IndexedDB directly, through one open connection. A read starts a transaction of
 * its own on a single store and turns the request into a promise; a write spans all the stores it
 * is given in one transaction. Callers await the opening first, since the constructor is private.
 */
import { DATABASE_NAME } from '@/store/database.ts';
import type { IndexName, StoreName } from '@/store/tables.ts';

/** The browser's database without anything of ours in between: what every figure is compared with. */
export class RawDatabase {
  static async open(name: string = DATABASE_NAME): Promise<RawDatabase> {
    // Without a version number the browser opens the database as it stands, so no upgrade of an
    // existing one is started here.
    return new RawDatabase(await settled(indexedDB.open(name)));
  }

  private readonly database: IDBDatabase;

  private constructor(database: IDBDatabase) {
    this.database = database;
  }

  close(): void {
    this.database.close();
  }

  readAll(store: StoreName): Promise<unknown[]> {
    return settled(this.open(store).getAll());
  }

  readById(store: StoreName, id: string): Promise<unknown> {
    return settled(this.open(store).get(id));
  }

  readBy<Name extends StoreName>(store: Name, index: IndexName<Name>, key: string): Promise<unknown[]> {
    return settled(this.open(store).index(index).getAll(key));
  }

  readBetween<Name extends StoreName>(
    store: Name,
    index: IndexName<Name>,
    first: string,
    last: string,
  ): Promise<unknown[]> {
    // Both bounds belong to the range, and strings are compared character by character: a last key
    // of a bare day would leave out values of that day that carry a time.
    return settled(this.open(store).index(index).getAll(IDBKeyRange.bound(first, last)));
  }

  countBy<Name extends StoreName>(store: Name, index: IndexName<Name>, key: string): Promise<number> {
    return settled(this.open(store).index(index).count(key));
  }

  /** The last records of an index, backwards. */
  readLast<Name extends StoreName>(store: Name, index: IndexName<Name>, limit: number): Promise<unknown[]> {
    // The cursor calls onsuccess once for each record, until it runs out or the limit is reached.
    // The limit has to be at least 1, because the count is compared after a record is added.
    return new Promise((resolve, reject) => {
      const records: unknown[] = [];
      const request = this.open(store).index(index).openCursor(null, 'prev');
      request.onerror = () => reject(request.error);
      request.onsuccess = () => {
        const cursor = request.result;
        if (cursor) records.push(cursor.value);
        if (!cursor || records.length === limit) resolve(records);
        else cursor.continue();
      };
    });
  }

  /** Writes records of several stores together. */
  write(records: Partial<Record<StoreName, readonly unknown[]>>): Promise<void> {
    // One transaction for all stores means that either every row is written or none. At least one
    // store has to be named, or the browser refuses the transaction.
    const transaction = this.database.transaction(Object.keys(records), 'readwrite');
    for (const [store, rows] of Object.entries(records)) {
      for (const row of rows) transaction.objectStore(store).put(row);
    }
    // A put that succeeded can still be undone by an abort, so only the completed transaction
    // counts as written.
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
    });
  }

  private open(store: StoreName): IDBObjectStore {
    return this.database.transaction(store).objectStore(store);
  }
}

function settled<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
