/*
 * Reverses a stored invoice for a user with the permission: closes its titles, takes its goods out
 * of stock, and then marks the document ESTORNADO_COMPENSATORIAMENTE. All of it runs in one
 * transaction and shares one time. Both steps before the marking work from the document as first
 * read and return warnings, which reach the caller together with the reversed document. An invoice
 * that is reversed already comes back as it is.
 */
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { buildPurchaseRevisionSnapshot } from '../model/document-revisions.ts';
import { assertPurchaseDocumentTransition, PURCHASE_DOCUMENT_PERMISSIONS } from '../model/document-status.ts';
import { closeTitle } from '../model/invoice-titles.ts';
import { returnPurchaseLines } from '../model/returned-lines.ts';
import { askForCounts } from './ask-for-counts.ts';
import type { PurchaseWorkDependencies } from './finalize-purchase-document.ts';
import { readOtherPurchases } from './other-purchases.ts';
import { purchaseActor } from './purchase-trail.ts';
import type { PurchaseReasonInput } from './reopen-purchase-document.ts';

/** Takes an invoice back for good: its goods leave the stock, and its bills ask for nothing more. */
export class ReversePurchaseDocumentUseCase {
  private readonly deps: PurchaseWorkDependencies;

  constructor(deps: PurchaseWorkDependencies) {
    this.deps = deps;
  }

  execute({ documentKey, reason, user }: PurchaseReasonInput) {
    return answer(async () => {
      if (!can(user, PURCHASE_DOCUMENT_PERMISSIONS.reverse)) {
        refuse('Você não tem permissão para estornar entradas de compras.');
      }
      const { stores, records, trail, transaction } = this.deps;
      return transaction.run(async () => {
        const stored = await stores.xmlImportsKV.get(documentKey, null);
        if (!stored) return refuse('Documento não encontrado para estorno.');
        // Must stand before the steps below, so that a second call adds no revision and no trail
        // entry and does not move the goods again.
        if (stored.status === 'ESTORNADO_COMPENSATORIAMENTE') {
          return { document: stored, warnings: ['Documento já estava estornado.'] };
        }
        assertPurchaseDocumentTransition(stored.status, 'ESTORNADO_COMPENSATORIAMENTE');
        const now = new Date().toISOString();
        // The titles come first, and the goods wait for them, since the second await starts only
        // after the first is done. The warnings keep that order.
        const warnings = [...(await this.closeTitles(stored)), ...(await this.returnGoods(stored, now))];
        // The new state is built from the document read above, not from anything the callback is
        // handed.
        const document = await records.purchaseDocuments.change(documentKey, () =>
          describeReversed(stored, reason, user, now),
        );
        await trail.record(user, {
          eventType: 'purchase_document.reversed',
          before: stored,
          after: document,
          payload: { reason },
        });
        return { document, warnings };
      });
    });
  }

  private async closeTitles({ documentKey }: PurchaseDocument): Promise<string[]> {
    const titles = await this.deps.stores.payableTitles.getBySourceKey(documentKey);
    for (const title of titles) {
      const closed = closeTitle(title);
      // closeTitle gives back the same object when there is nothing to change, so comparing
      // identity spares a needless write.
      if (closed !== title) await this.deps.records.payableTitles.put(closed);
    }
    // Looks at the titles as they were read, so one that was closed before and has a payment is
    // named as well.
    return titles
      .filter(({ paidAmount }) => paidAmount > 0)
      .map(
        ({ installmentLabel }) =>
          `Título ${installmentLabel} possui baixa parcial e foi apenas bloqueado para revisão.`,
      );
  }

  private async returnGoods(document: PurchaseDocument, now: string): Promise<string[]> {
    const { stores, records } = this.deps;
    const productIds = document.items.map(({ productId }) => productId);
    // Read before the returning movements are stored, so that entered holds just what the invoice
    // had moved until now. Both the plan and the request for counts rely on that.
    const entered = await stores.inventoryMovements.listByPurchase(document.documentKey);
    // Only plans the return: the changed products and movements are stored by the loops below.
    const returned = returnPurchaseLines({
      document,
      products: await stores.products.getMany(productIds),
      others: await readOtherPurchases(stores, document.documentKey, productIds),
      movements: entered,
      now,
    });
    for (const product of returned.products) await records.products.put(product);
    for (const movement of returned.movements) {
      await records.inventoryMovements.put(movement);
    }
    // Gets the products after the return along with the movements from before and from now; what
    // it gives back becomes the warnings.
    return askForCounts(stores, returned.products, { entered, moved: returned.movements });
  }
}

function describeReversed(
  stored: PurchaseDocument,
  reason: string,
  user: ActingUser,
  now: string,
): PurchaseDocument {
  // Revision 4 becomes 5, with a key ending in ":revision:5:reverse".
  const revisionNumber = stored.revisionNumber + 1;
  const status = 'ESTORNADO_COMPENSATORIAMENTE';
  const meta = { revisionNumber, status, capturedAt: now, ...purchaseActor(user), reason } as const;
  // Both impact flags are cleared because goods and titles have been dealt with by now. The
  // snapshot alone gets the time of the reversal as effectiveAt; the document keeps the one it
  // had.
  return {
    ...stored,
    revisionNumber,
    idempotencyKey: `${stored.documentKey}:revision:${revisionNumber}:reverse`,
    status,
    reversedAt: now,
    reviewNotes: `${stored.reviewNotes}\n${reason}`.trim(),
    downstreamImpact: { ...stored.downstreamImpact, inventoryApplied: false, financialApplied: false },
    revisions: [...stored.revisions, buildPurchaseRevisionSnapshot({ ...stored, effectiveAt: now }, meta)],
    updatedAt: now,
  };
}
