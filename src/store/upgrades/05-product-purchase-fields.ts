/*
 * Rewrites the stored products so that each has units for buying and for stock, a conversion
 * factor, a cost and limits. Values already in the new fields come first, then the older unit and
 * baseCost, then fixed defaults.
 */
import { listOr, localeNumberOr, numberOr, textOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** The first versions kept one unit and one cost per product. */
interface FirstProduct {
  unit?: unknown;
  baseCost?: unknown;
}

/** Version 5: purchase and stock units, barcodes, supplier, markup and stock limits. */
export async function addProductPurchaseFields(transaction: UpgradeTransaction): Promise<void> {
  await transaction.table('products').rewrite((product) => {
    const { unit, baseCost }: FirstProduct = product;
    // The factor has to stay above zero: a stored 0 or -2 ends up as 1, just as a missing one
    // does, while 12 is kept.
    const conversionFactor = numberOr(product.conversionFactor, 1);
    return {
      ...product,
      purchaseUnit: textOr(product.purchaseUnit ?? unit, 'UN'),
      stockUnit: textOr(product.stockUnit ?? unit, 'UN'),
      conversionFactor: conversionFactor > 0 ? conversionFactor : 1,
      allowsFraction: Boolean(product.allowsFraction),
      ean: textOr(product.ean),
      supplierId: textOr(product.supplierId),
      supplierName: textOr(product.supplierName),
      manufacturer: textOr(product.manufacturer),
      xmlComplement: textOr(product.xmlComplement),
      eanAliases: listOr(product.eanAliases),
      realCost: numberOr(product.realCost, localeNumberOr(baseCost, 0)),
      markupPercent: numberOr(product.markupPercent, 0),
      minimumStock: numberOr(product.minimumStock, 0),
      reorderPoint: numberOr(product.reorderPoint, 0),
    };
  });
}
