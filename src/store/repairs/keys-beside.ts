import Dexie, { type Table } from 'dexie';

/** So many questions at once keep the database busy without holding up the page. */
const GAPS_AT_ONCE = 500;

/**
 * The texts in an index that aren't among the `known` ones, which come in key order. Asks only what lies
 * between these: to walk through the index, the browser visits every row.
 */
export async function listKeysBeside(
  table: Table<unknown, string>,
  index: string,
  known: readonly string[],
): Promise<string[]> {
  const bounds = [Dexie.minKey, ...known, Dexie.maxKey];
  const gaps = bounds.slice(1).map((upper, place) => {
    return () => table.where(index).between(bounds[place], upper, false, false);
  });
  const found: unknown[] = [];
  for (let first = 0; first < gaps.length; first += GAPS_AT_ONCE) {
    const some = gaps.slice(first, first + GAPS_AT_ONCE);
    const firstOnes = await Promise.all(some.map((gap) => gap().limit(1).primaryKeys()));
    const filledGaps = some.filter((_, place) => firstOnes[place]?.length);
    found.push(...(await Promise.all(filledGaps.map((gap) => gap().uniqueKeys()))).flat());
  }
  return found.filter((key) => typeof key === 'string');
}
