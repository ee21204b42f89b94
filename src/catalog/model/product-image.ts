import { isNonBlankText } from '@/lib/values.ts';
import { hasAssetRemoteUrl } from './product-assets.ts';
import type { ProductAsset } from './product-record.ts';

export function isProductImageMissingOnServer(asset: ProductAsset): boolean {
  return asset.mimeType.startsWith('image/') && !hasAssetRemoteUrl(asset);
}

/** Its `syncStatus` doesn't count: a failed one is tried again at the next sync. */
export function isProductAssetPendingUpload(
  asset: ProductAsset,
): asset is ProductAsset & { localBlobId: string } {
  return isProductImageMissingOnServer(asset) && isNonBlankText(asset.localBlobId);
}
