import type { PurchaseDocumentItem } from './document-item.ts';

const OPERATIONAL = [
  'lineNumber',
  'productId',
  'quantityStock',
  'realUnitCost',
  'stockUnit',
  'conversionFactor',
] as const;

/** Whether other goods would come in, or at another cost. The unit that the supplier names changes neither. */
export function haveItemsChanged(
  previous: readonly PurchaseDocumentItem[],
  next: readonly PurchaseDocumentItem[],
): boolean {
  return (
    previous.length !== next.length ||
    previous.some((item, place) => OPERATIONAL.some((field) => item[field] !== next[place]?.[field]))
  );
}
