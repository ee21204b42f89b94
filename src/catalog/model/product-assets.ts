/*
 * Reads a product's pictures from storage, puts them in order and settles which one is the main
 * picture. Each value is normalized or dropped, the rest are sorted, and then one is picked by
 * `getPrimaryProductAsset` and marked by `makePrimaryAsset`. The sorting has to come before the
 * picking, since the first match wins. The flag `isPrimary` outranks the kind throughout.
 */
import { compareCodeUnits } from '@/lib/sorting.ts';
import { listOf, oneOfOr, presentFields, textOr, textOrAbsent } from '@/lib/stored-values.ts';
import { firstNonBlankText, isNonBlankText, storedFields } from '@/lib/values.ts';
import type { Product, ProductAsset } from './product-record.ts';
import {
  PRODUCT_ASSET_KINDS,
  PRODUCT_ASSET_MIME_TYPES,
  PRODUCT_ASSET_RIGHTS_STATUSES,
  PRODUCT_ASSET_SOURCES,
  PRODUCT_ASSET_SYNC_STATUSES,
} from './product-vocabulary.ts';
import { nonNegativeIntOr, positiveIntOrUndefined } from './quantity.ts';

/** Null for an asset whose content can be found nowhere. */
export function normalizeProductAsset(
  value: unknown,
  productId: string,
  fallbackTime: string,
): ProductAsset | null {
  // `fileName` is no field of an asset, but stored values may have it; it serves where
  // `fileNameOriginal` is missing.
  const stored = storedFields<ProductAsset & { fileName: string }>(value);
  const id = textOr(stored.id).trim();
  const localBlobId = firstNonBlankText(stored.localBlobId);
  const remoteUrl = firstNonBlankText(stored.remoteUrl);
  // The content is found by its key, else by the local blob, else by its address. An asset with
  // none of them, or without an id, is dropped.
  const storageKey = firstNonBlankText(stored.storageKey, localBlobId, remoteUrl);
  if (!id || !storageKey) return null;
  // An unknown kind becomes "primary" only if the flag was stored as true.
  const kind = oneOfOr(PRODUCT_ASSET_KINDS, stored.kind, stored.isPrimary === true ? 'primary' : 'other');
  const createdAt = textOrAbsent(stored.createdAt) || fallbackTime;
  // Without a stored status, an asset with a local blob is "pending" and any other is "local".
  return {
    id,
    productId: textOr(stored.productId) || productId,
    kind,
    storageKey,
    fileNameOriginal: textOr(stored.fileNameOriginal) || textOr(stored.fileName) || id,
    fileNameStored: textOr(stored.fileNameStored) || id,
    mimeType: oneOfOr(PRODUCT_ASSET_MIME_TYPES, stored.mimeType, 'image/jpeg'),
    sizeBytes: nonNegativeIntOr(stored.sizeBytes, 0),
    sha256: textOr(stored.sha256).trim(),
    source: oneOfOr(PRODUCT_ASSET_SOURCES, stored.source, 'migration'),
    rightsStatus: oneOfOr(PRODUCT_ASSET_RIGHTS_STATUSES, stored.rightsStatus, 'unknown'),
    // The kind decides only where no flag was stored: a main picture that gave way to another keeps its kind,
    // and would come back at the next reading.
    isPrimary: typeof stored.isPrimary === 'boolean' ? stored.isPrimary : kind === 'primary',
    sortOrder: nonNegativeIntOr(stored.sortOrder, 0),
    createdAt,
    updatedAt: textOrAbsent(stored.updatedAt) || createdAt,
    createdBy: textOr(stored.createdBy),
    syncStatus: oneOfOr(PRODUCT_ASSET_SYNC_STATUSES, stored.syncStatus, localBlobId ? 'pending' : 'local'),
    ...presentFields({
      localBlobId: localBlobId || undefined,
      remoteUrl: remoteUrl || undefined,
      width: positiveIntOrUndefined(stored.width),
      height: positiveIntOrUndefined(stored.height),
      altText: firstNonBlankText(stored.altText) || undefined,
    }),
  };
}

/** In their order, and exactly one of them the product's main picture. */
export function normalizeProductAssets(
  values: unknown,
  productId: string,
  fallbackTime: string,
): ProductAsset[] {
  // Assets with the same `sortOrder`, such as 0 for all where none was stored, follow in the order
  // they were created.
  const assets = listOf(values, (value) => normalizeProductAsset(value, productId, fallbackTime))
    .filter((asset) => asset !== null)
    .sort((a, b) => a.sortOrder - b.sortOrder || compareCodeUnits(a.createdAt, b.createdAt));
  // If several are flagged, the first in order stays the main picture and the others lose their
  // flag in the next step. Only an empty list has none.
  const primary = getPrimaryProductAsset({ assets });
  return primary ? makePrimaryAsset(assets, primary.id) : assets;
}

/**
 * The id must be that of an asset in the list; with another, every flag would be cleared and no
 * main picture left.
 */
export function makePrimaryAsset(assets: readonly ProductAsset[], id: string): ProductAsset[] {
  return assets.map((asset) => {
    // The kind stays as it is when the flag goes, and an asset that needs no change is returned as
    // the same object.
    if (asset.id !== id) return asset.isPrimary ? { ...asset, isPrimary: false } : asset;
    // Only "other" gives way to "primary", since a more specific kind still says what the picture
    // shows.
    return { ...asset, isPrimary: true, kind: asset.kind === 'other' ? 'primary' : asset.kind };
  });
}

export function getPrimaryProductAsset(product: Pick<Product, 'assets'>): ProductAsset | null {
  const { assets } = product;
  // The flag decides first, then the kind, then the order, so a product with pictures always has
  // one to show.
  return (
    assets.find((asset) => asset.isPrimary) ??
    assets.find((asset) => asset.kind === 'primary') ??
    assets[0] ??
    null
  );
}

export function hasAssetRemoteUrl(asset: Pick<ProductAsset, 'remoteUrl'>): boolean {
  return isNonBlankText(asset.remoteUrl);
}

/** The blob store's key of an asset's content. Other devices and the server know it by this name as well. */
export function productAssetBlobKey(productId: string, assetId: string): string {
  // Another form of this key would no longer find contents that are already stored.
  return `products:${productId}:asset:${assetId}:original`;
}
