import type { PurchaseDocumentItem } from './document-item.ts';

type Items = readonly PurchaseDocumentItem[];

const IDENTITY = ['lineNumber', 'productId'] as const;
const OPERATIONAL = [...IDENTITY, 'quantityStock', 'realUnitCost', 'stockUnit', 'conversionFactor'] as const;

/** Whether other goods would come in, or at another cost. The unit that the supplier names changes neither. */
export function haveItemsChanged(previous: Items, next: Items): boolean {
  return differ(previous, next, OPERATIONAL);
}

/** The lines that tell otherwise of their goods than before: how many they are, of which lot, or at what cost. */
export function listCorrectedItems(previous: Items, next: Items): PurchaseDocumentItem[] {
  return next.filter((item) => {
    const before = previous.filter(({ lineNumber }) => lineNumber === item.lineNumber);
    return differ(before, [item], [...OPERATIONAL, 'lotNumber']);
  });
}

/** Whether lines are of other products than before, or others are there: a correction can't make up for that. */
export function haveProductsChanged(previous: Items, next: Items): boolean {
  return differ(previous, next, IDENTITY);
}

function differ(previous: Items, next: Items, fields: readonly (keyof PurchaseDocumentItem)[]): boolean {
  return (
    previous.length !== next.length ||
    previous.some((item, place) => fields.some((field) => item[field] !== next[place]?.[field]))
  );
}
