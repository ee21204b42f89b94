import type { Table } from 'dexie';

/**
 * The rows with any of the values, in the order of these. Dexie's own `anyOf` walks row by row, which takes up to nine
 * times as long.
 */
export async function listRowsOfAny<Row>(
  table: Table<Row, string>,
  index: string,
  values: readonly string[],
): Promise<Row[]> {
  const found = [...new Set(values)].map((value) => table.where(index).equals(value).toArray());
  return (await Promise.all(found)).flat();
}
