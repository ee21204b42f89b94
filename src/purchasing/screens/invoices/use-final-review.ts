/*
 * Leads an invoice through its last checks before it is finalized. begin refreshes the comparison,
 * stops at blockers, and otherwise builds price and lot drafts, which are kept in REVIEW while the
 * invoice itself stays in ENTRY. The drafts are edited there and reach the document only through
 * keepPrices or applyPrices, which then open the money step.
 */
import { useState } from 'react';
import { KeptWork, useKeptWork } from '@/app/kept-work.ts';
import { showRefusal } from '@/app/outcomes.ts';
import { importacaoXmlUseCases } from '@/container/purchasing.ts';
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { collectReviewBlockers } from '@/purchasing/model/finalize-blockers.ts';
import { recomputePurchaseItems } from '@/purchasing/model/item-costs.ts';
import {
  applyBatchOverrides,
  buildPendingBatchDrafts,
  findUnreadableLotDate,
  type PendingBatchDraft,
} from '@/purchasing/model/pending-lots.ts';
import {
  applyPriceReviewDrafts,
  buildPriceReviewDrafts,
  editPriceReviewDraft,
  keepDecidedPrices,
  type PriceReviewDraft,
  type PriceReviewEdit,
  withoutPriceDecisions,
} from '@/purchasing/model/price-review.ts';
import { ENTRY, editDocument, sayFailure, silence } from './entry-work.ts';
import { compareWithOrder } from './order-comparison.ts';
import type { PurchaseEntry } from './use-purchase-entry.ts';

interface PriceReview {
  /**
   * Tells which invoice the drafts belong to, so that begin can recognize decisions made for the
   * same one.
   */
  documentKey: string;
  prices: readonly PriceReviewDraft[];
  lots: readonly PendingBatchDraft[];
}

/** Somebody may look up an old price elsewhere in between. */
const REVIEW = new KeptWork<PriceReview>(() => ({ documentKey: '', prices: [], lots: [] }));

type Step = 'prices' | 'money' | null;

/** The way from a reviewed invoice to a final one: what blocks it, then prices and lots, then the bills. */
export function useFinalReview(entry: PurchaseEntry) {
  // Only the drafts go into the kept work. The step is local and starts at null again on a new
  // mount.
  const [step, setStep] = useState<Step>(null);
  const review = useKeptWork(REVIEW);

  async function begin() {
    silence();
    await compareWithOrder();
    // Read after the wait, because the comparison may have changed the document in the meantime.
    const { document: shown } = ENTRY.read();
    if (!shown) return;
    const current = await importacaoXmlUseCases.prepareManualEntry.compareAgain(shown);
    if (current !== shown) editDocument(() => current);
    // An effective entry is checked as REABERTO, whatever its document says. This status serves
    // the blocker check only and is not written to the document.
    const status = entry.isEffective ? 'REABERTO' : current.status;
    // Earlier price decisions are taken off the items before new drafts are built. The user's
    // choices come back through keepDecidedPrices below, from the drafts and not from the items.
    const items = recomputePurchaseItems(current.items).map(withoutPriceDecisions);
    const document = { ...current, items };
    const blockers = collectReviewBlockers({ ...document, status }, entry.user?.permissionSnapshot);
    // Leaves before the recomputed items are stored, so a blocked invoice keeps its items as they
    // were after the comparison, and no step opens.
    if (blockers.length > 0) return sayFailure(blockers.join(' '));
    editDocument(() => document);
    const { documentKey } = document;
    // Former price drafts are carried over only if they were made for this document key. For
    // another invoice an empty list is passed, so its decisions cannot slip in.
    const found = {
      documentKey,
      prices: keepDecidedPrices(
        buildPriceReviewDrafts(document, entry.products, entry.maySuggestPrices),
        review.documentKey === documentKey ? review.prices : [],
      ),
      lots: buildPendingBatchDrafts(document),
    };
    REVIEW.write(found);
    // With neither prices nor lots there is nothing to ask, and the way leads straight to the
    // money step. A single lot is enough to open the price step.
    setStep(found.prices.length + found.lots.length > 0 ? 'prices' : 'money');
  }

  // The lot dates are checked before anything is written, so a refusal leaves both document and
  // step as they are. After that the order counts: costs are recomputed, the price decision is
  // made on the result, and the lot data is laid over last.
  function goOn(decide: (items: PurchaseDocumentItem[]) => PurchaseDocumentItem[]) {
    const unreadable = findUnreadableLotDate(review.lots);
    if (unreadable) return showRefusal(unreadable);
    editDocument((document) => ({
      ...document,
      items: applyBatchOverrides(decide(recomputePurchaseItems(document.items)), review.lots),
    }));
    setStep('money');
  }

  return {
    step,
    ...review,
    begin,
    editPrice: (reviewKey: string, edit: PriceReviewEdit) =>
      REVIEW.change((shown) => ({
        ...shown,
        prices: shown.prices.map((each) =>
          each.reviewKey === reviewKey ? editPriceReviewDraft(each, edit) : each,
        ),
      })),
    /** One bottle is looked at for all lines of its product. */
    editLot: (productId: string, edit: Partial<PendingBatchDraft>) =>
      REVIEW.change((shown) => ({
        ...shown,
        lots: shown.lots.map((lot) => (lot.productId === productId ? { ...lot, ...edit } : lot)),
      })),
    // Keeping the prices still stores what was typed for the lots, since both ways run through
    // goOn.
    keepPrices: () => goOn((items) => items.map(withoutPriceDecisions)),
    applyPrices: () => goOn((items) => applyPriceReviewDrafts(items, review.prices)),
    close: () => setStep(null),
  };
}

export type FinalReview = ReturnType<typeof useFinalReview>;
