import { sumQuantities } from '@/catalog/model/quantity.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { applyPurchaseItemEdit, type PurchaseItemEdit } from './item-edit.ts';
import { computeStockQuantity } from './values.ts';

/** No invoice has as many lines: its second lot makes 1003 of line 3, on every device that reads the file. */
const NUMBERS_PER_LOT = 1000;

const AMOUNTS = [
  'grossTotal',
  'itemDiscountAmount',
  'itemFreightAmount',
  'itemOtherAmount',
  'taxAmount',
  'allocatedExtra',
  'allocatedDiscount',
] as const;

/** The line's number on the invoice, which all its lots have in common. */
export function invoiceLineNumber({ lineNumber }: Pick<PurchaseDocumentItem, 'lineNumber'>): number {
  return lineNumber % NUMBERS_PER_LOT || lineNumber;
}

/**
 * The line as one for each of its lots, of which so many came. Together they are worth what it is, to the cent. Ten
 * pieces of two boxes are a fraction of a box, and stay ten.
 */
export function divideLine(line: PurchaseDocumentItem, counts: readonly number[]): PurchaseDocumentItem[] {
  const total = sumQuantities(counts);
  return counts.map((count, place) => {
    const before = sumQuantities(counts.slice(0, place));
    const shareOf = (quantity: number) => (quantity * count) / total;
    const quantityPurchase = shareOf(line.quantityPurchase);
    const divided = {
      ...line,
      lineNumber: line.lineNumber + place * NUMBERS_PER_LOT,
      quantityPurchase,
      quantityTributary: shareOf(line.quantityTributary),
      quantityStock: computeStockQuantity(quantityPurchase, line.conversionFactor),
    };
    for (const field of AMOUNTS) {
      const upTo = (part: number) => Math.round((toCents(line[field]) * part) / total);
      divided[field] = fromCents(upTo(before + count) - upTo(before));
    }
    return divided;
  });
}

/** How one lot of a line is counted holds for the others too, and for the same goods on another line. */
export function editPurchaseItems(
  items: readonly PurchaseDocumentItem[],
  place: number,
  edit: PurchaseItemEdit,
): PurchaseDocumentItem[] {
  const isOfLine = edit.stockUnit !== undefined || edit.conversionFactor !== undefined;
  if (isOfLine) return resolvePurchaseItems(items, place, () => edit);
  return items.map((item, each) => (each === place ? applyPurchaseItemEdit(item, edit) : item));
}

/** What one lot turns out to be, the others are too; `describe` is asked for each, as only one may have an expiry. */
export function resolvePurchaseItems(
  items: readonly PurchaseDocumentItem[],
  place: number,
  describe: (lot: PurchaseDocumentItem) => PurchaseItemEdit,
): PurchaseDocumentItem[] {
  const resolved = items[place];
  if (!resolved) return [...items];
  return items.map((item) =>
    isSameGoods(item, resolved) ? applyPurchaseItemEdit(item, describe(item)) : item,
  );
}

/**
 * A supplier's free box has a line of its own, and so may each lot. Left a box, it joined the 300 syringes of the paid
 * ones as one more; without a barcode, it became a second product of the same name.
 */
export function isSameGoods(item: PurchaseDocumentItem, other: PurchaseDocumentItem): boolean {
  if (invoiceLineNumber(item) === invoiceLineNumber(other)) return true;
  const isSame = (...fields: readonly (keyof PurchaseDocumentItem)[]) =>
    fields.every((field) => item[field] === other[field]);
  // Small shops call all that they sell "Diversos", but ask another price for each.
  const isNamed =
    item.ean !== '' || (item.supplierItemCode !== '' && isSame('rawDescription', 'xmlUnitCost'));
  return isNamed && isSame('ean', 'supplierItemCode', 'purchaseUnit');
}
