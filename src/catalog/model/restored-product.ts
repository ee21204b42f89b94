import { asPlainObject, type PlainObject } from '@/lib/values.ts';

/**
 * A product as a backup brings it back: its stock is the server's, which knows what was sold since. Only one that
 * `isUnsent` remembers what was changed, so that its new price goes out; its lots count as known there, or goods would
 * be sold twice.
 */
export function restoreProduct(row: PlainObject, isUnsent: boolean): PlainObject {
  const { atServer, ...product } = row;
  const restored = { ...product, syncStatus: 'synced' };
  if (!isUnsent) return restored;
  const { version = restored } = asPlainObject(atServer);
  const { batches, stockQuantity } = product;
  return {
    ...restored,
    atServer: { version: { ...asPlainObject(version), batches, stockQuantity }, sent: {} },
  };
}
