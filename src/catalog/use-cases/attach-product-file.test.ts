/*
 * Checks attaching a file with tiny contents made in memory and a mock in place of the device's
 * storage.
 */
import { expect, it, vi } from 'vitest';
import type { ProductAssetKind } from '../model/product-vocabulary.ts';
import { AttachProductFileUseCase } from './attach-product-file.ts';

/**
 * The eight bytes that a PNG file begins with.
 */
const PNG = '\x89PNG\r\n\x1a\n';
const storeFile = vi.fn(async () => {});

/**
 * Maps each character to one byte. Handing File the string itself would encode it as UTF-8,
 * turning \x89 into two bytes and spoiling the signature.
 */
function attach(content: string, kind: ProductAssetKind = 'front', assets: object[] = []) {
  const file = new File([Uint8Array.from(content, (sign) => sign.charCodeAt(0))], 'foto.jpg');
  const product = { id: 'p1', name: '', assets: assets as [] };
  return new AttachProductFileUseCase(storeFile).execute({ file, kind, product, userId: 'ana' });
}

it('goes by what the file holds, not by its name', async () => {
  const attached = await attach(PNG);
  expect(attached).toMatchObject({
    asset: {
      mimeType: 'image/png',
      fileNameStored: expect.stringMatching(/\.png$/),
      altText: 'Embalagem frente',
      isPrimary: true,
    },
  });
  if (!attached.success) throw new Error(attached.message);
  expect(storeFile).toHaveBeenCalledWith(attached.asset.storageKey, expect.any(Blob));
  // The same content is refused even under another kind.
  expect(await attach(PNG, 'back', [attached.asset])).toMatchObject({
    message: 'Este arquivo já está vinculado ao produto.',
  });
});

// The second content stops one letter short of the WEBP mark; the third is a PDF offered as
// 'front'.
it.each([
  ['', 'Arquivo vazio não pode ser vinculado ao produto.'],
  ['RIFF1234WEB', 'Arquivo recusado: tipo real não reconhecido como JPG, PNG, WebP ou PDF.'],
  ['%PDF-1.7', 'PDF só pode ser vinculado como bula/anexo técnico ou certificado.'],
])('refuses %j', async (content, message) => {
  expect(await attach(content)).toMatchObject({ success: false, message });
});
