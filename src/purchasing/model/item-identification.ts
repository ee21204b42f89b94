/*
 * Grades how well a purchase line's own codes identify a product, with a status and a note for
 * people to read. A GTIN decides alone when there is one; the supplier's code counts only without
 * it. The product itself isn't returned.
 */
import type { Product } from '@/catalog/model/product-record.ts';
import type { ItemIdentificationStatus, PurchaseDocumentItem } from './document-item.ts';
import { isValidGtin } from './values.ts';

interface ItemIdentification {
  status: ItemIdentificationStatus;
  notes: string;
}

/** How far the line's codes tell which product it is. */
export function evaluateItemIdentification(
  { ean, supplierItemCode }: Pick<PurchaseDocumentItem, 'ean' | 'supplierItemCode'>,
  products: readonly Product[],
): ItemIdentification {
  // Blank counts as absent, but an invalid GTIN doesn't fall back to the supplier's code.
  const gtin = ean.trim();
  if (gtin) return evaluateGtin(gtin, products);
  if (supplierItemCode.trim()) {
    return { status: 'CODIGO_FORNECEDOR_VALIDO', notes: 'Item identificado por código de fornecedor.' };
  }
  return {
    status: 'GTIN_AUSENTE',
    notes: 'Item sem GTIN; depende de identificador secundário ou decisão humana.',
  };
}

function evaluateGtin(gtin: string, products: readonly Product[]): ItemIdentification {
  if (!isValidGtin(gtin)) {
    return {
      status: 'GTIN_INVALIDO',
      notes: 'GTIN informado, porém inválido para uso como identificador forte.',
    };
  }
  // The codes as they are written: a product's own zeros in front make another code of it.
  const bearers = products.filter(
    (product) => product.ean === gtin || product.eanAliases.some(({ code }) => code === gtin),
  );
  // No bearer at all is valid too, as the status judges the code. A product with it both as its
  // own and as an alias counts once.
  return bearers.length > 1
    ? {
        status: 'GTIN_CONFLITANTE',
        notes: 'GTIN aponta para mais de um produto cadastrado e exige decisão humana.',
      }
    : { status: 'GTIN_VALIDO', notes: 'GTIN válido para governança de identificação.' };
}
