/*
 * Checks an edited invoice against its stored state and the titles still owed, records the
 * request, and then hands the invoice to the finalization in reprocess mode. The checks and the
 * trail entry share one transaction, which is over before the finalization starts. That first step
 * gives back the difference between the two states, which travels on with the document. Its own
 * checks write nothing to the invoice, the titles or the stock.
 */
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { toCents } from '@/lib/money.ts';
import { answer, orRefuse, refuse } from '@/lib/refusal.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { buildPurchaseDocumentDiff } from '../model/document-revisions.ts';
import { isPurchaseDocumentEnded, PURCHASE_DOCUMENT_PERMISSIONS } from '../model/document-status.ts';
import { pairTitles } from '../model/invoice-titles.ts';
import { haveItemsChanged, haveProductsChanged } from '../model/item-changes.ts';
import { describeEndedInvoice, describePostedStock } from '../model/reversal-texts.ts';
import type {
  FinalizePurchaseDocumentUseCase,
  PurchaseWorkDependencies,
} from './finalize-purchase-document.ts';

interface ReprocessDependencies extends Pick<PurchaseWorkDependencies, 'stores' | 'trail' | 'transaction'> {
  finalize: FinalizePurchaseDocumentUseCase;
}

/** Finalizes an invoice anew that is final already, as far as payments and goods allow it. */
export class ReprocessPurchaseDocumentUseCase {
  private readonly deps: ReprocessDependencies;

  constructor(deps: ReprocessDependencies) {
    this.deps = deps;
  }

  execute({ document, user }: { document: PurchaseDocument; user: ActingUser }) {
    return answer(async () => {
      if (!can(user, PURCHASE_DOCUMENT_PERMISSIONS.reprocess)) {
        refuse('Você não tem permissão para reprocessar entradas de compras.');
      }
      // A transaction of its own: that it was asked for stays known when the finalization refuses.
      const lastReprocessDiff = await this.deps.transaction.run(() => this.request(document, user));
      // The status is set on a copy for the finalization alone; the stored document is not moved
      // to REABERTO at this point.
      const reviewed = { ...document, status: 'REABERTO', lastReprocessDiff } as const;
      return orRefuse(await this.deps.finalize.execute({ document: reviewed, user, mode: 'reprocess' }));
    });
  }

  private async request(document: PurchaseDocument, user: ActingUser) {
    const { stores, trail } = this.deps;
    const stored = await stores.xmlImportsKV.get(document.documentKey, null);
    if (!stored) return refuse('Documento original não encontrado para reprocessamento.');
    if (isPurchaseDocumentEnded(stored.status)) refuse(describeEndedInvoice(stored));
    // The caller must have edited the revision that is stored. If it read revision 4 and a
    // reopening has since made it 5, going on would overwrite that change.
    if (stored.revisionNumber !== document.revisionNumber) {
      refuse('Conflito de concorrência detectado. Reabra o documento antes de reprocessar.');
    }
    // Cancelled and blocked titles are left out, so neither their payments nor their number count
    // in the comparison with the instalments.
    const titles = (await stores.payableTitles.getBySourceKey(document.documentKey)).filter(isOwed);
    const hasPartialPayments = titles.some(({ paidAmount }) => paidAmount > 0);
    // Worked out even when nothing is paid, because the trail records it. It stops the work only
    // together with a payment: without one, the instalments may change freely.
    const compatibleFinancialStructure = isSameSchedule(document, titles);
    if (hasPartialPayments && !compatibleFinancialStructure) {
      refuse(
        'O documento possui baixas parciais e a nova estrutura financeira é incompatível. Realize estorno compensatório antes do reprocessamento.',
      );
    }
    const operationalChange = haveItemsChanged(stored.items, document.items);
    // Changed items are refused only while the stock holds what the invoice brought. Which text
    // the user gets depends on whether the products themselves differ or just their quantities or
    // costs.
    if (stored.downstreamImpact.inventoryApplied && operationalChange) {
      refuse(
        haveProductsChanged(stored.items, document.items)
          ? describePostedStock(stored)
          : 'Para corrigir quantidades ou custos, reabra a entrada no histórico.',
      );
    }
    const structuredDiff = buildPurchaseDocumentDiff(stored, document);
    // Reached only when no check refused, so a refused request leaves no entry here.
    await trail.record(user, {
      eventType: 'purchase_document.reprocess_requested',
      before: stored,
      after: document,
      payload: { compatibleFinancialStructure, hasPartialPayments, operationalChange, structuredDiff },
    });
    return structuredDiff;
  }
}

function isOwed({ status }: PayableTitle): boolean {
  return !isOneOf(['cancelled', 'blocked'], status);
}

/** Whether each instalment asks for what its title does, to the cent. */
function isSameSchedule(document: PurchaseDocument, titles: readonly PayableTitle[]): boolean {
  const pairs = pairTitles(document, titles);
  // The lengths must agree because every looks at instalments alone and would miss a title too
  // many. No titles and no instalments count as the same schedule.
  return (
    titles.length === document.installments.length &&
    document.installments.every((installment) => {
      const title = pairs.get(installment);
      // An instalment without a title fails here. One cent of rounding is let through: 100.00
      // against 100.01 is 10000 against 10001 and passes, 100.02 does not.
      return (
        title?.installmentLabel === installment.number &&
        Math.abs(toCents(title.grossAmount) - toCents(installment.amount)) <= 1
      );
    })
  );
}
