import type { Table } from 'dexie';
import { isNonBlankText, isPlainObject, type PlainObject } from '@/lib/values.ts';

export type RowWithId = PlainObject & { id: string };

/** All encounters of ten years at once would fill a phone's memory, and hold up whoever saves meanwhile. */
const PAGE_ROWS = 500;

/** All rows of a table in the order of their ids, each page read by itself. */
export async function* readPages(table: Table<unknown, string>): AsyncGenerator<RowWithId[]> {
  let lastId = '';
  for (;;) {
    const page = await table.where(':id').above(lastId).limit(PAGE_ROWS).toArray();
    yield page.filter(isRowWithId);
    const last = page.at(-1);
    if (page.length < PAGE_ROWS || !isRowWithId(last)) return;
    lastId = last.id;
  }
}

export function isRowWithId(row: unknown): row is RowWithId {
  return isPlainObject(row) && isNonBlankText(row['id']);
}
