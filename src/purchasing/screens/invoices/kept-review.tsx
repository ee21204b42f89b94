import { memo } from 'react';
import { useFormLeftBehind, useKeptForm } from '@/app/kept-form.ts';
import { useKeptWork } from '@/app/kept-work.ts';
import { readRecords, textOr } from '@/lib/stored-values.ts';
import { asPlainObject, storedFields } from '@/lib/values.ts';
import { createEmptyPurchaseDocument, type PurchaseDocument } from '@/purchasing/model/document.ts';
import { readPurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { ENTRY, isEdited } from './entry-work.ts';
import { showInvoice } from './order-comparison.ts';

/** In letters. The browser keeps a few million in all, and other forms need theirs. */
const LARGEST_FILE = 500_000;

const nowhere = async () => undefined;

/** Forty lines that somebody has linked come back after the phone has ended the browser. */
export const KeptReview = memo(function KeptReview() {
  const work = useKeptWork(ENTRY);
  const { document } = work;
  const isKept = isEdited(work) && (document?.fileEvidence?.rawContent.length ?? 0) <= LARGEST_FILE;
  useKeptForm('purchase-review', isKept ? { changes: { document, typed: work.typed } } : null);
  useFormLeftBehind('purchase-review', nowhere, async (_none, kept) => {
    // Only the screen was left.
    if (ENTRY.read().document) return false;
    const { document: review, typed } = asPlainObject(kept);
    const left = readReview(review);
    await showInvoice(left);
    // Still to be kept: nothing has stored it.
    ENTRY.change((current) => ({ ...current, shownAt: '', typed: textOr(typed) }));
    // A paper's form comes back beside it, and says so.
    return left.origin !== 'manual';
  });
  return null;
});

/** Another version of the application may have kept it. */
function readReview(value: unknown): PurchaseDocument {
  const document = storedFields<PurchaseDocument>(value);
  return {
    ...createEmptyPurchaseDocument(document.origin === 'manual' ? 'manual' : 'xml_nfe'),
    ...(document as PurchaseDocument),
    items: readRecords(document.items, readPurchaseDocumentItem),
  };
}
