/*
 * Takes a file for a product, checks it, stores its content and returns the asset record that
 * describes it. The checks run from cheap to costly: size, then type, then a hash compared with
 * the assets already in the form. Storing comes after them, so a refused file leaves nothing
 * behind. The product itself isn't written here; the caller receives the asset.
 */
import { createId } from '@/lib/ids.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { sha256Hex } from '@/platform/web-crypto.ts';
import { productAssetBlobKey } from '../model/product-assets.ts';
import {
  MAX_PRODUCT_ASSET_BYTES,
  PRODUCT_ASSET_KIND_ALT_TEXTS,
  readProductFileType,
} from '../model/product-file.ts';
import type { ProductAsset } from '../model/product-record.ts';
import type { ProductAssetKind } from '../model/product-vocabulary.ts';

export interface AttachProductFileInput {
  file: File;
  kind: ProductAssetKind;
  /** The form that the file is attached to. */
  product: { id: string; name: string; assets: readonly ProductAsset[] };
  userId: string;
}

/** Checks a picture or document and stores it on the device; the product knows of it once its form is saved. */
export class AttachProductFileUseCase {
  private readonly storeFile: (key: string, content: Blob) => Promise<void>;

  constructor(storeFile: (key: string, content: Blob) => Promise<void>) {
    this.storeFile = storeFile;
  }

  /**
   * A refusal ends the work at that point and reaches the caller as an unsuccessful answer with
   * its message.
   */
  execute({ file, kind, product, userId }: AttachProductFileInput) {
    return answer(async () => {
      if (file.size === 0) refuse('Arquivo vazio não pode ser vinculado ao produto.');
      // Checked before the content is read, so an oversized file isn't loaded into memory.
      if (file.size > MAX_PRODUCT_ASSET_BYTES) refuse('Arquivo maior que 8 MB não pode ser vinculado.');
      const content = await file.arrayBuffer();
      // The type is read from the first bytes at most. A view longer than the buffer would throw,
      // hence the minimum: a file of 8 bytes gives a view of 8, not 16.
      const { mimeType, extension } = readProductFileType(
        new Uint8Array(content, 0, Math.min(16, file.size)),
      );
      if (mimeType === 'application/pdf' && kind !== 'manual' && kind !== 'certificate') {
        refuse('PDF só pode ser vinculado como bula/anexo técnico ou certificado.');
      }
      // Compared with its prefix, as the stored assets carry it. Name and kind play no part, so a
      // renamed copy is found too.
      const sha256 = `sha256:${await sha256Hex(content)}`;
      if (product.assets.some((asset) => asset.sha256 === sha256)) {
        refuse('Este arquivo já está vinculado ao produto.');
      }
      const id = createId('product-asset');
      const storageKey = productAssetBlobKey(product.id, id);
      // What the camera calls a JPEG may be a PNG.
      await this.storeFile(storageKey, new Blob([content], { type: mimeType }));
      const now = new Date().toISOString();
      // Built after storing has succeeded, so no asset refers to content that failed to be stored.
      // With no primary asset yet, the new one becomes primary whatever its kind. The order
      // continues the list: with two assets present, the third gets 2.
      const asset: ProductAsset = {
        id,
        productId: product.id,
        kind,
        storageKey,
        localBlobId: storageKey,
        fileNameOriginal: file.name,
        fileNameStored: `${id}.${extension}`,
        mimeType,
        sizeBytes: file.size,
        sha256,
        altText: product.name.trim() || PRODUCT_ASSET_KIND_ALT_TEXTS[kind],
        source: 'upload',
        rightsStatus: 'unknown',
        isPrimary: kind === 'primary' || !product.assets.some(({ isPrimary }) => isPrimary),
        sortOrder: product.assets.length,
        createdAt: now,
        updatedAt: now,
        createdBy: userId,
        syncStatus: 'pending',
      };
      return { asset };
    });
  }
}
