import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';

/** A lot that the supplier's file didn't name; somebody reads it off the bottle. */
export interface PendingBatchDraft {
  itemLineNumber: number;
  productId: string;
  productName: string;
  syntheticBatchNumber: string;
  userProvidedBatchNumber: string;
  manufacturingDate: string;
  expiryDate: string;
}

export function buildPendingBatchDrafts({ items }: PurchaseDocument): PendingBatchDraft[] {
  return items
    .filter(({ productId, rawPayload }) => productId && rawPayload['rastroIsPlaceholder'] === true)
    .map((item) => ({
      itemLineNumber: item.lineNumber,
      productId: item.productId,
      productName: item.selectedProductName || item.description,
      syntheticBatchNumber: item.lotNumber,
      userProvidedBatchNumber: '',
      manufacturingDate: '',
      expiryDate: '',
    }));
}

/** Lines for which no lot was read keep their made-up one, and are asked for again. */
export function applyBatchOverrides(
  items: readonly PurchaseDocumentItem[],
  drafts: readonly PendingBatchDraft[],
): PurchaseDocumentItem[] {
  const byLine = new Map(drafts.map((draft) => [draft.itemLineNumber, draft]));
  return items.map((item) => {
    const draft = byLine.get(item.lineNumber);
    const lotNumber = draft?.userProvidedBatchNumber.trim();
    if (!draft || !lotNumber) return item;
    return {
      ...item,
      lotNumber,
      manufacturingDate: draft.manufacturingDate || item.manufacturingDate,
      expiryDate: draft.expiryDate || item.expiryDate,
      rawPayload: { ...item.rawPayload, rastroIsPlaceholder: false, rastroUserOverride: true },
    };
  });
}
