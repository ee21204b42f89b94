/*
 * Posts a reviewed invoice: it checks that the entry may take effect, then writes the supplier,
 * the goods, the bills, the document and its trail. After the permission check, reading and
 * writing run inside one transaction call, with refuseUnready finishing its checks before post
 * makes the first write. The stored document decides the path: null means a first entry, applied
 * inventory means a correction of goods already posted, and an equal finalized one is answered
 * without posting again. The supplier is saved first, because the search for earlier bills and the
 * posting of lines both need it. One timestamp runs through all the records of a call.
 */
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { isOneOf } from '@/lib/values.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { isSameManualEntry } from '../model/document-duplicates.ts';
import { buildPurchaseRevisionSnapshot } from '../model/document-revisions.ts';
import { isPurchaseDocumentEnded, PURCHASE_DOCUMENT_PERMISSIONS } from '../model/document-status.ts';
import { normalizeInvoiceNumber } from '../model/entry-history.ts';
import { collectFinalizeBlockers } from '../model/finalize-blockers.ts';
import { findWithoutDocument, mergeSupplierFromDocument } from '../model/invoice-supplier.ts';
import { planInvoiceTitles } from '../model/invoice-titles.ts';
import { haveItemsChanged, listCorrectedItems } from '../model/item-changes.ts';
import { recomputePurchaseDocumentItems } from '../model/item-costs.ts';
import { describeOverpaidTitle, describePaidBefore, keepPaidInstallments } from '../model/overpaid-titles.ts';
import { isOffered, type PostedLines, postPurchaseLines } from '../model/posted-lines.ts';
import { describeEndedInvoice } from '../model/reversal-texts.ts';
import type { Supplier } from '../model/supplier.ts';
import { askForCounts } from './ask-for-counts.ts';
import { correctCertifiedLots } from './correct-certified-lots.ts';
import { findDuplicateEntry } from './duplicate-entries.ts';
import { readOtherPurchases } from './other-purchases.ts';
import { type PurchaseTrail, purchaseActor } from './purchase-trail.ts';
import { storePurchaseMovements } from './store-purchase-movements.ts';

/**
 * The document itself is read through the store xmlImportsKV but written through the writer
 * purchaseDocuments, so neither name belongs in this shared list.
 */
type ConcernedByInvoice =
  'products' | 'suppliers' | 'inventoryMovements' | 'payableTitles' | 'vaccineRecords';

export interface PurchaseWorkDependencies {
  stores: Pick<Stores, ConcernedByInvoice | 'xmlImportsKV'>;
  records: Pick<RecordWriters, ConcernedByInvoice | 'purchaseDocuments'>;
  trail: PurchaseTrail;
  transaction: TransactionRunner;
}

export interface FinalizePurchaseInput {
  document: PurchaseDocument;
  user: ActingUser;
  /**
   * Only 'reprocess' gets past the answer for an entry that is already final; with a stored
   * document it also leads to the status REPROCESSADO.
   */
  mode?: 'finalize' | 'reprocess';
}

/**
 * What one run works with: stored is the document as read at the start, null on a first entry, and
 * now is the single time given to whatever is written.
 */
interface Finalization extends FinalizePurchaseInput {
  stored: PurchaseDocument | null;
  now: string;
}

const PURCHASE_CONFLICT =
  'Conflito de concorrência detectado. Reabra o documento para carregar a revisão mais recente antes de efetivar.';

/** Makes a reviewed invoice take effect: goods, costs and prices, the supplier, and what the clinic owes. */
export class FinalizePurchaseDocumentUseCase {
  private readonly deps: PurchaseWorkDependencies;

  constructor(deps: PurchaseWorkDependencies) {
    this.deps = deps;
  }

  execute({ document: reviewed, user, mode = 'finalize' }: FinalizePurchaseInput) {
    return answer(async () => {
      if (!can(user, PURCHASE_DOCUMENT_PERMISSIONS.finalize)) {
        refuse('Você não tem permissão para finalizar entradas de compras.');
      }
      // Costs are worked out again from the reviewed lines, so the checks and the posting use the
      // same recomputed items.
      const document = recomputePurchaseDocumentItems(reviewed);
      return this.deps.transaction.run(async () => {
        const stored = await this.deps.stores.xmlImportsKV.get(document.documentKey, null);
        // A repeated finalize, such as a second click, succeeds with the stored document and a
        // warning; posting it again would have to be treated as a correction.
        if (mode === 'finalize' && stored && isEnteredAlready(document, stored)) {
          return {
            document: stored,
            warnings: ['Documento já finalizado.'],
            counted: [],
            alreadyFinalized: true,
          };
        }
        await this.refuseUnready(document, stored, user);
        const now = new Date().toISOString();
        return this.post({ document, stored, user, mode, now });
      });
    });
  }

  /**
   * Only reads, and runs before post, so a refusal leaves no half-entered invoice behind. The
   * reasons are tried in order and the first one found is what the user is told.
   */
  private async refuseUnready(
    document: PurchaseDocument,
    stored: PurchaseDocument | null,
    user: ActingUser,
  ): Promise<void> {
    const isOutdated = stored && stored.revisionNumber !== document.revisionNumber;
    // Tested before the revision, so that a reversed invoice is reported as ended even when the
    // reviewed copy is outdated too.
    if (stored && isPurchaseDocumentEnded(stored.status)) refuse(describeEndedInvoice(stored));
    if (isOutdated) refuse(PURCHASE_CONFLICT);
    const blockers = collectFinalizeBlockers(document, user?.permissionSnapshot);
    if (blockers.length > 0) refuse(blockers.join(' '));
    // The first of two equal purchases is corrected like any other.
    const isEnteredOnPurpose =
      stored?.downstreamImpact.inventoryApplied || document.manualDuplicateCheck?.approvedOverride;
    const duplicate = await findDuplicateEntry(this.deps.stores.xmlImportsKV, document);
    if (duplicate && !isEnteredOnPurpose) {
      refuse(`Entrada manual semanticamente duplicada detectada com o documento ${duplicate.documentKey}.`);
    }
    // These are the bills already made under this document's key; the reviewed instalments must
    // not fall below what was paid of them.
    const titles = await this.deps.stores.payableTitles.getBySourceKey(document.documentKey);
    const overpaid = describeOverpaidTitle(document, titles);
    if (overpaid) refuse(overpaid);
  }

  /**
   * The order matters: bills paid before a reversal change the instalments first, then goods are
   * posted, then bills are planned from the changed document, and only then is the document stored
   * with the posted items and the payment flag.
   */
  private async post(reviewed: Finalization) {
    const { stored, user, mode, now } = reviewed;
    const { records, stores, trail } = this.deps;
    const supplier = await this.saveSupplier(reviewed);
    // Looked up on a first entry only; a stored document has had its chance to take over earlier
    // bills.
    const titlesBefore = stored ? [] : await this.findTitlesBefore(reviewed.document, supplier);
    // Blocked bills are carried on with their payments; the cancelled ones still lend their source
    // keys, by which the goods movements of the earlier entry are found.
    const paidBefore = titlesBefore.filter(({ status }) => status === 'blocked');
    const document = keepPaidInstallments(reviewed.document, paidBefore);
    const finalization = { ...reviewed, document };
    const keysBefore = [...new Set(titlesBefore.map(({ sourceKey }) => sourceKey))];
    const lines = await this.postLines(finalization, supplier, keysBefore);
    const titles = planInvoiceTitles({
      document,
      supplier,
      titles: [...paidBefore, ...(await stores.payableTitles.getBySourceKey(document.documentKey))],
      now,
    });
    for (const title of titles.changed) await records.payableTitles.put(title);
    const finalized = await records.purchaseDocuments.change(document.documentKey, () =>
      describeFinalized(finalization, supplier, lines, titles.hasPayments),
    );
    const isReprocessed = stored !== null && mode === 'reprocess';
    await trail.record(user, {
      eventType: isReprocessed ? 'purchase_document.reprocessed' : 'purchase_document.finalized',
      before: stored ?? document,
      after: finalized,
      payload: {
        movementCount: lines.movements.length,
        payableCount: titles.count,
        obsoletePayableCount: titles.surplusCount,
        origin: document.origin,
        revisionNumber: finalized.revisionNumber,
        previousRevisionNumber: stored?.revisionNumber ?? null,
        operationalItemsChanged: stored !== null && haveItemsChanged(stored.items, lines.items),
      },
    });
    const warnings = [...describePaidBefore(paidBefore), ...lines.warnings];
    return { document: finalized, warnings, counted: lines.counted, alreadyFinalized: false };
  }

  /**
   * Bills of the same invoice as it was entered before its reversal. Those that were paid go on as bills of this entry:
   * asked for anew, that money would be paid twice.
   */
  private async findTitlesBefore(
    { invoiceNumber, manualSemanticFingerprint }: PurchaseDocument,
    { id }: Supplier,
  ): Promise<PayableTitle[]> {
    // Closed bills of this supplier are candidates, and one counts only if its source document was
    // reversed and has the same number or the same fingerprint. The tests enter '048.213' for an
    // invoice first read as 48213, and the two match.
    const { payableTitles, xmlImportsKV } = this.deps.stores;
    const number = normalizeInvoiceNumber(invoiceNumber);
    const closed = (await payableTitles.listBySupplier(id)).filter(({ status }) =>
      isOneOf(['blocked', 'cancelled'], status),
    );
    // One source for each closed bill, in the same order, since the filter below pairs them by
    // position.
    const sources = await Promise.all(closed.map(({ sourceKey }) => xmlImportsKV.get(sourceKey, null)));
    return closed.filter((_title, place) => {
      const source = sources[place];
      if (source?.status !== 'ESTORNADO_COMPENSATORIAMENTE') return false;
      // Without the check for a blank number, two invoices that both lack one would pass for the
      // same.
      const isNamed = number !== '' && normalizeInvoiceNumber(source.invoiceNumber) === number;
      // What was wrong may have been its number.
      return isNamed || isSameManualEntry(source.manualSemanticFingerprint, manualSemanticFingerprint);
    });
  }

  private async saveSupplier({ document, now }: Finalization): Promise<Supplier> {
    const { stores, records } = this.deps;
    // The tax number goes first; a supplier registered without one is looked for only when no
    // record bears it.
    const known =
      (await stores.suppliers.getByDocumentDigits(document.supplierDocumentDigits)) ??
      findWithoutDocument(await stores.suppliers.list(), document);
    const supplier = mergeSupplierFromDocument(known, document, now);
    // The merge hands back the same object when there is nothing to change, and that saves a
    // write.
    return supplier === known ? known : records.suppliers.put(supplier);
  }

  private async postLines(
    { document, stored, now }: Finalization,
    supplier: Supplier,
    keysBefore: readonly string[],
  ): Promise<PostedLines & { counted: string[] }> {
    const { stores, records } = this.deps;
    // Null unless the goods were already applied; it tells postPurchaseLines whether lines come in
    // new or are compared with what was posted.
    const posted = stored?.downstreamImpact.inventoryApplied ? stored : null;
    const movements = await stores.inventoryMovements.listByPurchase(document.documentKey);
    const corrected = (posted ? listCorrectedItems(posted.items, document.items) : []).map(
      ({ productId }) => productId,
    );
    // Other invoices matter only for products whose lines were corrected, so a first entry passes
    // no product ids here.
    const others = await readOtherPurchases(stores, document.documentKey, corrected);
    const lines = postPurchaseLines({
      document,
      posted,
      supplier,
      products: await this.readProducts(posted ?? document, posted === null),
      movements,
      others,
      now,
    });
    for (const product of lines.products) {
      // Another device may make the same product of this line: what either brought then counts.
      const isKnown = await stores.products.getById(product.id);
      // The product is first stored without lots and with quantity 0, so that the writer's put
      // below meets a known product whose goods are still to come.
      if (!isKnown) await stores.products.upsert({ ...product, batches: [], stockQuantity: 0 });
      await records.products.put(product);
    }
    const { products, movements: changed } = lines;
    // Movements of the reversed earlier entries of this invoice, gathered from all their source
    // keys.
    const before = (
      await Promise.all(keysBefore.map((key) => stores.inventoryMovements.listByPurchase(key)))
    ).flat();
    await storePurchaseMovements(this.deps, { document, products, movements, others, changed, before });
    await correctCertifiedLots(this.deps, { products, movements, changed });
    const entered = [...movements, ...before];
    return { ...lines, counted: await askForCounts(stores, products, { entered, moved: changed }) };
  }

  /** The whole catalog only where a line may create a product, or find one by its barcode. */
  private async readProducts({ items }: PurchaseDocument, mayCreate: boolean) {
    // Linked products are fetched by key. The catalog is read when a first entry has a line whose
    // product is absent or not offered; a correction stays with the products it was posted to.
    const { products } = this.deps.stores;
    const linked = await products.getMany([...new Set(items.map(({ productId }) => productId))]);
    const isComplete = items.every(({ productId }) => isOffered(linked.get(productId)));
    return mayCreate && !isComplete ? products.list() : linked.values();
  }
}

/** Whether somebody finalized this very entry; an older revision of it, or another one's number, is a conflict. */
function isEnteredAlready(document: PurchaseDocument, stored: PurchaseDocument): boolean {
  // With a stored revision of 3, a copy at 0 or 3 and with the same fingerprint counts as entered;
  // one at 2 does not and is refused later as a conflict.
  return (
    stored.status === 'FINALIZADO' &&
    [0, stored.revisionNumber].includes(document.revisionNumber) &&
    stored.manualSemanticFingerprint === document.manualSemanticFingerprint
  );
}

function describeFinalized(
  { document, stored, user, mode, now }: Finalization,
  supplier: Supplier,
  lines: PostedLines,
  partialPaymentsDetected: boolean,
): PurchaseDocument {
  const { documentKey } = document;
  const isReprocessed = stored !== null && mode === 'reprocess';
  const status = isReprocessed ? 'REPROCESSADO' : 'FINALIZADO';
  // Counts on from the stored revision: stored at 2 gives 3, and the idempotency key then ends in
  // ':revision:3:finalize'.
  const revisionNumber = (stored ?? document).revisionNumber + 1;
  const { legalName, tradeName, document: supplierDocument, documentDigits } = supplier;
  const finalized: PurchaseDocument = {
    ...document,
    aggregateId: stored?.aggregateId || document.aggregateId || documentKey,
    revisionNumber,
    idempotencyKey: `${documentKey}:revision:${revisionNumber}:finalize`,
    supplierPayload: {
      ...document.supplierPayload,
      legalName,
      tradeName,
      document: supplierDocument,
      documentDigits,
    },
    supplierDocumentDigits: documentDigits,
    items: lines.items,
    status,
    finalizedAt: now,
    effectiveAt: now,
    ...(isReprocessed && { lastReprocessedAt: now }),
    downstreamImpact: { inventoryApplied: true, financialApplied: true, partialPaymentsDetected },
    updatedAt: now,
  };
  // The snapshot is built before it is appended, so it does not contain itself; the earlier
  // revisions come from the stored document rather than from the reviewed copy.
  const revision = buildPurchaseRevisionSnapshot(finalized, {
    revisionNumber,
    status,
    capturedAt: now,
    ...purchaseActor(user),
    reason: mode === 'reprocess' ? 'reprocessamento consolidado' : 'finalizacao inicial',
  });
  return { ...finalized, revisions: [...(stored ?? document).revisions, revision] };
}
