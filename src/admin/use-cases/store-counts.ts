import type { StoreName } from '@/store/types.ts';
import type { StoreCount } from '../model/store-count.ts';
import { BACKUP_STORE_LABELS } from './store-labels.ts';

/** How much the clinic has on this device, table by table. */
export async function loadStoreCounts(
  countAllRows: () => Promise<Readonly<Record<StoreName, number>>>,
): Promise<StoreCount[]> {
  const counts = await countAllRows();
  return Object.entries(counts).map(([name, count]) => {
    return { name, label: BACKUP_STORE_LABELS[name as StoreName], count };
  });
}
