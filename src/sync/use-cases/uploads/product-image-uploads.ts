/*
 * Collects the images still waiting across all listed products and sends, one by one, those whose
 * file is on this device. Each outcome is written at once into the product as it is stored at that
 * moment, so edits made during the request survive. Only a success is passed on as news to the
 * server.
 */
import { isProductAssetPendingUpload } from '@/catalog/model/product-image.ts';
import type { Product, ProductAsset } from '@/catalog/model/product-record.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import { logger } from '@/platform/log.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import { type FileContents, findContent } from './file-contents.ts';
import { changeFile, type FileOwners } from './file-owners.ts';
import type { OpenFiles } from './open-files.ts';
import { uploadPhoto } from './photo-endpoint.ts';
import { createUploadRunCounters, type UploadOutcome, type UploadRunCounters } from './upload-run.ts';

const log = logger.module('sync-engine');

export interface ProductImageUploadsDependencies {
  openFiles: Pick<OpenFiles, 'listProducts'>;
  products: FileOwners<Product>;
  files: FileContents;
}

/** Sends the pictures of the products that were taken on this device. */
export class ProductImageUploads {
  private readonly deps: ProductImageUploadsDependencies;

  constructor(deps: ProductImageUploadsDependencies) {
    this.deps = deps;
  }

  async uploadProductAssets({ signal, progressed }: SyncCycleWatch): Promise<UploadRunCounters> {
    const { openFiles, files } = this.deps;
    const counters = createUploadRunCounters();
    // The list is made once, before the first request. Each copy takes its `productId` from the
    // product that holds it, and `store` later finds the product by it.
    const waiting = (await openFiles.listProducts()).flatMap(({ id: productId, assets }) =>
      assets.filter(isProductAssetPendingUpload).map((asset) => ({ ...asset, productId })),
    );
    for (const asset of waiting) {
      if (signal.aborted) break;
      const content = await findContent(files, asset.localBlobId);
      // The file is not here, perhaps because another device took the picture; it is skipped
      // without counting as an attempt.
      if (content === null) {
        counters.skipped += 1;
        continue;
      }
      counters.attempted += 1;
      counters[await this.upload(asset, content, signal)] += 1;
      progressed();
    }
    if (counters.attempted > 0) log.info('UploadQueue de assets de produto concluída', counters);
    return counters;
  }

  private async upload(asset: ProductAsset, content: Blob, signal: AbortSignal): Promise<UploadOutcome> {
    const { id, productId, mimeType, fileNameOriginal, fileNameStored } = asset;
    // With both names blank, an image "box" is sent as "box.jpg".
    const fileName = firstNonBlankText(fileNameOriginal, fileNameStored, `${id}.jpg`);
    const result = await uploadPhoto('products', productId, { fileName, mimeType, content }, signal);
    if (result.ok) {
      const { storageKey, publicUrl: remoteUrl } = result;
      const stored = await this.store(asset, { storageKey, remoteUrl, syncStatus: 'synced' }, true);
      // False means that the product or the image was gone when the answer came, so the address
      // was not kept.
      return stored ? 'succeeded' : 'skipped';
    }
    // An ended sync says nothing about the image, which keeps its former status and waits for the
    // next one.
    if (signal.aborted) return 'skipped';
    const { error, retryable } = result;
    log.warn('Falha no upload de asset de produto', { productId, assetId: id, error, retryable });
    await this.store(asset, { syncStatus: 'failed' }, false);
    return 'failed';
  }

  private async store(
    { id: assetId, productId }: ProductAsset,
    outcome: Partial<ProductAsset>,
    isNewsToServer: boolean,
  ): Promise<boolean> {
    // Works on the product as the store hands it over, not on the listed copy, which may be
    // minutes old.
    const addOutcome = (product: Product): Product | null => {
      const updatedAt = timeOfEdit(product);
      const assets = changeFile(
        product.assets,
        ({ id }) => id === assetId,
        (asset) => ({ ...asset, ...outcome, updatedAt }),
      );
      // No image with this id gives no list, and the product stays unchanged; a removed image is
      // therefore not brought back. Image and product share one edit time.
      return assets && { ...product, assets, syncStatus: 'pending_update', updatedAt };
    };
    return (await this.deps.products.change(productId, addOutcome, isNewsToServer)) !== null;
  }
}
