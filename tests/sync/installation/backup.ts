import { getDatabase } from '@/store/database.ts';
import type { ProductRow } from '@/store/rows.ts';
import { clinicContainer as container } from '../../support/clinic-container.ts';

export interface Backup {
  products: ProductRow[];
}

export async function backUp(): Promise<Backup> {
  return { products: await getDatabase().products.toArray() };
}

/** Puts the old products back and forgets what the server said of them. False while something waits to be sent. */
export async function restore({ products }: Backup): Promise<boolean> {
  const database = getDatabase();
  const isRestored = await database.transaction('rw', ['products', 'outbox', 'syncRecords'], async () => {
    if ((await database.outbox.count()) > 0) return false;
    await database.products.clear();
    await database.syncRecords.clear();
    const restored = products.map(({ atServer: _atServer, ...product }) => ({
      ...product,
      syncStatus: 'synced',
    }));
    await database.products.bulkPut(restored);
    return true;
  });
  if (isRestored) await container.values.writeSyncCursor('');
  return isRestored;
}
