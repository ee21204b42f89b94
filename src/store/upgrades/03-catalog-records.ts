import { asPlainObject, storedFields } from '@/lib/values.ts';
import type { KeyValueRow } from '../rows.ts';
import { listOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Products and exams each lay in one row, as a list. */
export const LIST_ROW_KEY = 'items';

/** Version 3: every product and every exam becomes a row of its own. */
export async function unpackCatalogLists(transaction: UpgradeTransaction): Promise<void> {
  for (const name of ['products', 'exams'] as const) {
    const table = transaction.table(name);
    const list = await table.get(LIST_ROW_KEY);
    if (list === undefined) continue;
    await table.delete(LIST_ROW_KEY);
    await table.bulkPut(listOr(storedFields<KeyValueRow>(list).value).flatMap(toRecord));
  }
}

function toRecord(entry: unknown) {
  const record = asPlainObject(entry);
  const id = record['id'];
  if (id === undefined || id === null || id === '') return [];
  return [{ ...record, id: String(id), schemaVersion: record['schemaVersion'] ?? 1 }];
}
