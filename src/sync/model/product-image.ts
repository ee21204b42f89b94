import { hasAssetRemoteUrl } from '@/catalog/model/product.ts';
import type { ProductAsset } from '@/catalog/model/types.ts';
import { isNonBlankText } from '@/lib/values.ts';

export function isProductImageMissingOnServer(asset: ProductAsset): boolean {
  return asset.mimeType.startsWith('image/') && !hasAssetRemoteUrl(asset);
}

/** Its `syncStatus` doesn't count: a failed one is tried again at the next sync. */
export function isProductAssetPendingUpload(
  asset: ProductAsset,
): asset is ProductAsset & { localBlobId: string } {
  return isProductImageMissingOnServer(asset) && isNonBlankText(asset.localBlobId);
}
