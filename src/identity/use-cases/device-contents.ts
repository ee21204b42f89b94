import type { Stores } from '@/store/types.ts';

const BUSINESS_STORES = [
  'clients',
  'animals',
  'encounters',
  'encounterItems',
  'charges',
  'payments',
  'products',
  'serviceRecords',
  'exams',
  'payableTitles',
] as const satisfies readonly (keyof Stores)[];

/** Above 0 in a database without users: somebody's clinic, not a new installation. */
export async function countBusinessRecords(
  stores: Pick<Stores, (typeof BUSINESS_STORES)[number]>,
): Promise<number> {
  const counts = await Promise.all(BUSINESS_STORES.map((name) => stores[name].count()));
  return counts.reduce((sum, count) => sum + count, 0);
}

/** Refused and held changes count too: they exist on this device alone. */
export async function countPendingOutbox(outbox: Stores['outbox']): Promise<number> {
  const items = await outbox.listAll();
  return items.filter(({ status }) => status !== 'synced').length;
}
