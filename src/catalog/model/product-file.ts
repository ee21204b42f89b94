import { refuse } from '@/lib/refusal.ts';
import type { ProductAssetKind, ProductAssetMimeType } from './product-vocabulary.ts';

/** The server takes no more. */
export const MAX_PRODUCT_ASSET_BYTES = 8 * 1024 * 1024;

export const PRODUCT_ASSET_KIND_LABELS: Readonly<Record<ProductAssetKind, string>> = {
  primary: 'Principal/frontal',
  front: 'Embalagem frente',
  back: 'Embalagem verso',
  label: 'Rótulo',
  barcode: 'Código de barras',
  lot_expiry: 'Lote/validade',
  manual: 'Bula/PDF',
  certificate: 'Certificado',
  other: 'Outro',
};

/** Describes a picture of a product that has no name yet. */
export const PRODUCT_ASSET_KIND_ALT_TEXTS: Readonly<Record<ProductAssetKind, string>> = {
  ...PRODUCT_ASSET_KIND_LABELS,
  primary: 'Principal',
  manual: 'Bula/anexo técnico',
};

const SIGNATURES: readonly (readonly [type: ProductAssetMimeType, extension: string, begins: string])[] = [
  ['image/jpeg', 'jpg', '\xff\xd8\xff'],
  ['image/png', 'png', '\x89PNG\r\n\x1a\n'],
  // Between the two words stands the size.
  ['image/webp', 'webp', 'RIFF????WEBP'],
  ['application/pdf', 'pdf', '%PDF'],
];

export interface ProductFileType {
  mimeType: ProductAssetMimeType;
  extension: string;
}

/** By what the file begins with: names and declared types are often wrong. */
export function readProductFileType(firstBytes: Uint8Array): ProductFileType {
  const found = SIGNATURES.find(([, , begins]) =>
    [...begins].every((sign, place) => sign === '?' || sign.charCodeAt(0) === firstBytes[place]),
  );
  if (!found) refuse('Arquivo recusado: tipo real não reconhecido como JPG, PNG, WebP ou PDF.');
  return { mimeType: found[0], extension: found[1] };
}
