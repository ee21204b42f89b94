import Dexie from 'dexie';
import { explainFullDisk, isDiskFull } from '@/platform/full-disk.ts';
import { getDatabase } from './database.ts';
import type { StoreName } from './tables.ts';

export interface TransactionRunner {
  /**
   * Runs `work` so that all its writes land, or none. Inside await nothing but the store: a timer, a fetch, a
   * digest or a file read lets the browser commit the first half and the rest fails.
   */
  readonly run: <Result>(work: () => Promise<Result>) => Promise<Result>;
}

export type TransactionOver = (...tables: readonly StoreName[]) => TransactionRunner;

/** What this page is writing now. */
const writings = new Set<Promise<unknown>>();

/** A write to any other table undoes the whole transaction. */
export function transactionOver(...tables: readonly StoreName[]): TransactionRunner {
  return {
    async run(work) {
      if (isRunningOver(tables, 'readwrite')) return work();
      const database = getDatabase();
      let running: IDBTransaction | undefined;
      try {
        // A plain function that returns a promise would leave the transaction; an async one stays in it.
        const writing = database.transaction('rw', [...tables], async ({ idbtrans }) => {
          running = idbtrans;
          return work();
        });
        writings.add(writing);
        return await writing.finally(() => writings.delete(writing));
      } catch (error) {
        database.assertNotTakenOver();
        // Of a write that found no room the browser says that the transaction has ended, and why only there.
        throw explainFullDisk(isDiskFull(running?.error) ? running?.error : error);
      }
    },
  };
}

/**
 * For whoever reads ten years of records, between one part and the next: side by side with such a reading, a save takes
 * several times as long.
 */
export async function letSavesPass(): Promise<void> {
  // Inside a transaction, waiting for another one would end it.
  if (!Dexie.currentTransaction && writings.size > 0) await Promise.allSettled(writings);
}

/** Many small look-ups take a fraction of the time when they share one transaction. */
export function readTogether<Result>(
  tables: readonly StoreName[],
  look: () => Promise<Result>,
): Promise<Result> {
  if (isRunningOver(tables)) return look();
  return getDatabase().transaction('r', [...tables], async () => look());
}

/** Opening one transaction within another takes as long as a write. */
function isRunningOver(tables: readonly StoreName[], mode?: 'readwrite'): boolean {
  const current = Dexie.currentTransaction;
  const isUsable = current !== null && (mode === undefined || current.mode === mode);
  return isUsable && tables.every((table) => current.storeNames.includes(table));
}

/** With the tables that every change of a record writes and reads besides its own. */
export function writingTo(...tables: readonly StoreName[]): TransactionRunner {
  return transactionOver(...tables, 'outbox', 'syncRecords', 'auditEvents');
}
