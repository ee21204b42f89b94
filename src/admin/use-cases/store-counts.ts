/*
 * Turns the row counts of the local tables into a list with readable labels, in the order in which
 * the counts arrive.
 */
import type { StoreName } from '@/store/types.ts';
import type { KindNames } from '@/sync/model/kind-names.ts';
import type { StoreCount } from '../model/store-count.ts';
import { labelOfStore } from './store-labels.ts';

/** How much the clinic has on this device, table by table. */
export async function loadStoreCounts(
  countAllRows: () => Promise<Readonly<Record<StoreName, number>>>,
  kindNames: KindNames,
): Promise<StoreCount[]> {
  const counts = await countAllRows();
  // `Object.entries` widens the names to plain strings, which is why `labelOfStore` accepts any
  // string.
  return Object.entries(counts).map(([name, count]) => {
    return { name, label: labelOfStore(name, kindNames), count };
  });
}
