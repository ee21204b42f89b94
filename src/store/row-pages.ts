import type { Table } from 'dexie';
import { isNonBlankText, isPlainObject, type PlainObject, storedFields } from '@/lib/values.ts';

export type RowWithId = PlainObject & { id: string };

/** All encounters of ten years at once would fill a phone's memory, and hold up whoever saves meanwhile. */
const PAGE_ROWS = 500;

/** All rows of a table in the order of their ids, each page read by itself. */
export async function* readPages<Row>(table: Table<Row, string>): AsyncGenerator<Row[]> {
  let page = await table.limit(PAGE_ROWS).toArray();
  while (page.length > 0) {
    yield page;
    if (page.length < PAGE_ROWS) return;
    const { id } = storedFields<RowWithId>(page.at(-1));
    page = await table.where(':id').above(id).limit(PAGE_ROWS).toArray();
  }
}

export function isRowWithId(row: unknown): row is RowWithId {
  return isPlainObject(row) && isNonBlankText(row['id']);
}
