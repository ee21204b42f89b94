import Dexie from 'dexie';
import { getDatabase } from '../database.ts';
import type { StoreName } from '../tables.ts';
import { letSavesPass, readTogether } from '../transactions.ts';

/** So many questions at once keep the database busy; whoever saves meanwhile waits for no more of them. */
const GAPS_AT_ONCE = 100;

/**
 * The texts in an index that aren't among the `known` ones, which come in key order. Asks only what lies
 * between these: to walk through the index, the browser visits every row.
 */
export async function listKeysBeside(
  source: StoreName,
  index: string,
  known: readonly string[],
): Promise<string[]> {
  const table = getDatabase().table(source);
  const bounds = [Dexie.minKey, ...known, Dexie.maxKey];
  const gaps = bounds.slice(1).map((upper, place) => {
    return () => table.where(index).between(bounds[place], upper, false, false);
  });
  const found: unknown[] = [];
  for (let first = 0; first < gaps.length; first += GAPS_AT_ONCE) {
    const some = gaps.slice(first, first + GAPS_AT_ONCE);
    await letSavesPass();
    const keys = await readTogether([source], async () => {
      const firstOnes = await Promise.all(some.map((gap) => gap().limit(1).primaryKeys()));
      const filledGaps = some.filter((_, place) => firstOnes[place]?.length);
      return Promise.all(filledGaps.map((gap) => gap().uniqueKeys()));
    });
    found.push(...keys.flat());
  }
  return found.filter((key) => typeof key === 'string');
}
