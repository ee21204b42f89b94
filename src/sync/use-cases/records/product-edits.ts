import type { Product } from '@/catalog/model/product-record.ts';
import { listEditedParts } from '@/catalog/model/shared-stock.ts';
import { createHlcState, formatHlcStamp, stampAfter } from '@/platform/clock.ts';
import { addStamp, latestStamp } from '@/sync/model/version-stamps.ts';

/** Of a product that is sold here and there, each part is as it was last edited. */
export function stampEdits(product: Product, stored: Product | undefined): Product {
  const edited = stored ? listEditedParts(stored, product) : [];
  const stamps = stored?.fieldHlc ?? {};
  if (stored && edited.length === 0) return product;
  return { ...product, fieldHlc: addStamp(stamps, stampAfter(latestStamp(Object.values(stamps))), edited) };
}

/** Earlier versions stamped nothing: what they changed in `version` counts as edited when it was saved. */
export function dateEdits(product: Product, version: Product, deviceId: string): Product {
  const stamps = product.fieldHlc ?? {};
  const undated = listEditedParts(version, product).filter(
    (part) => stamps[part] === version.fieldHlc?.[part],
  );
  if (undated.length === 0) return product;
  const savedAt = formatHlcStamp(createHlcState(deviceId, Date.parse(product.updatedAt) || 0));
  return { ...product, fieldHlc: addStamp(stamps, savedAt, undated) };
}
