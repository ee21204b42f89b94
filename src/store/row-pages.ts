import type { Table } from 'dexie';
import { isNonBlankText, isPlainObject, type PlainObject, storedFields } from '@/lib/values.ts';
import { letSavesPass } from './transactions.ts';

export type RowWithId = PlainObject & { id: string };

/** All encounters of ten years at once would fill a phone's memory, and hold up whoever saves meanwhile. */
const PAGE_ROWS = 500;

interface PageOptions<Row> {
  /** Fewer, for rows that carry whole files. */
  rows?: number;
  /** For tables whose primary key isn't `id`. */
  keyOf?: (row: Row) => unknown;
}

/** All rows of a table in the order of their keys, each page read by itself. */
export async function* readPages<Row>(
  table: Table<Row, string>,
  { rows = PAGE_ROWS, keyOf = (row) => storedFields<RowWithId>(row).id }: PageOptions<Row> = {},
): AsyncGenerator<Row[]> {
  await letSavesPass();
  let page = await table.limit(rows).toArray();
  for (let last = page.at(-1); last; last = page.at(-1)) {
    yield page;
    if (page.length < rows) return;
    await letSavesPass();
    page = await table.where(':id').above(keyOf(last)).limit(rows).toArray();
  }
}

export function isRowWithId(row: unknown): row is RowWithId {
  return isPlainObject(row) && isNonBlankText(row['id']);
}
