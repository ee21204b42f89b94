import { createDefaultStockLocation, DEFAULT_STOCK_LOCATION_ID } from '@/catalog/model/locations.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 31: stock lies somewhere; what was there before lies in the clinic. */
export async function addDefaultStockLocation(transaction: UpgradeTransaction): Promise<void> {
  const locations = transaction.table('stockLocations');
  if ((await locations.get(DEFAULT_STOCK_LOCATION_ID)) !== undefined) return;
  await locations.put(createDefaultStockLocation(new Date().toISOString()));
}
