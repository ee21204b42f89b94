/*
 * Runs an operation once to learn which rows it leaves behind, then compares further runs of it
 * with a raw write of those same rows. The operation must therefore bear being repeated.
 */
import { initializeLocalDatabase } from '@/container/index.ts';
import { isStoreName, type StoreName } from '@/store/tables.ts';
import { compare, type Timings } from './compare.ts';
import type { RawDatabase } from './raw-database.ts';

/** The raw database writes the rows that the first run has written. */
export async function timeWriting(raw: RawDatabase, operation: () => Promise<unknown>): Promise<Timings> {
  const database = await initializeLocalDatabase();
  // Taken before the operation, since rows are found by a time at or after it.
  const begun = new Date().toISOString();
  const result = await operation();
  // A refusal that is returned rather than thrown would otherwise be timed as work.
  if (result instanceof Object && 'success' in result && !result.success)
    throw new Error(JSON.stringify(result));
  const outbox = await database.outbox.where('updatedAt').aboveOrEqual(begun).toArray();
  const written: Partial<Record<StoreName, unknown[]>> = {
    outbox,
    auditEvents: await database.auditEvents.where('occurredAt').aboveOrEqual(begun).toArray(),
    appState: await database.appState.where('updatedAt').aboveOrEqual(begun).toArray(),
  };
  for (const { aggregateType, aggregateId } of outbox) {
    // An outbox entry may name something that is no store, and that has no row to fetch.
    if (!isStoreName(aggregateType)) continue;
    const row: unknown = await database.table(aggregateType).get(aggregateId);
    if (row) written[aggregateType] = [...(written[aggregateType] ?? []), row];
  }
  return compare({ ours: operation, raw: () => raw.write(written) });
}
