/*
 * Replaces the rows that hold a catalog list under `value` with one row for each entry. Rows
 * without `value` are records already and stay untouched.
 */
import { asPlainObject, isPlainObject, type PlainObject, storedFields } from '@/lib/values.ts';
import type { KeyValueRow } from '../rows.ts';
import { listOr, textOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 3: every product and every exam becomes a row of its own. Each lay in one row before, as a list. */
export async function unpackCatalogLists(transaction: UpgradeTransaction): Promise<void> {
  for (const name of ['products', 'exams'] as const) {
    const table = transaction.table(name);
    const named = (await table.toArray()).filter((row) => 'value' in row);
    // Deleting comes before writing: an unpacked record may take over the id of its list row, and
    // would otherwise be deleted with it.
    for (const row of named) await table.delete(textOr(row.id));
    await table.bulkPut(named.flatMap(listRecords));
  }
}

function listRecords(row: { readonly id?: unknown }): PlainObject[] {
  const { value } = storedFields<KeyValueRow>(row);
  // A single object counts as one record and borrows the row's id if it has none.
  const entries = isPlainObject(value) ? [{ ...value, id: value['id'] || row.id }] : listOr(value);
  return entries.map(asPlainObject).flatMap((record) => {
    const id = textOr(record['id']);
    // Entries without an id are dropped, as they couldn't be stored.
    return id === '' ? [] : [{ ...record, id, schemaVersion: record['schemaVersion'] ?? 1 }];
  });
}
