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
  /** What was typed for a date and is none. */
  unreadable: Readonly<Record<'manufacturingDate' | 'expiryDate', string>>;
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
      unreadable: { manufacturingDate: '', expiryDate: '' },
    }));
}

/** The first date that can't be read: gone on without it, the goods would never expire. */
export function findUnreadableLotDate(drafts: readonly PendingBatchDraft[]): string | undefined {
  return drafts.flatMap(({ productName, unreadable }) =>
    Object.values(unreadable)
      .filter(Boolean)
      .map((problem) => `${productName} — ${problem}`),
  )[0];
}

/** Lines for which no lot was read keep their made-up one with the dates that were, and are asked for again. */
export function applyBatchOverrides(
  items: readonly PurchaseDocumentItem[],
  drafts: readonly PendingBatchDraft[],
): PurchaseDocumentItem[] {
  const byLine = new Map(drafts.map((draft) => [draft.itemLineNumber, draft]));
  return items.map((item) => {
    const draft = byLine.get(item.lineNumber);
    if (!draft) return item;
    const dated = {
      ...item,
      manufacturingDate: draft.manufacturingDate || item.manufacturingDate,
      expiryDate: draft.expiryDate || item.expiryDate,
    };
    const lotNumber = draft.userProvidedBatchNumber.trim();
    if (!lotNumber) return dated;
    return {
      ...dated,
      lotNumber,
      rawPayload: { ...item.rawPayload, rastroIsPlaceholder: false, rastroUserOverride: true },
    };
  });
}
