/*
 * Wires the purchasing use cases to one foundation and returns them in three groups: suppliers,
 * orders and invoices. Stores are shared by all groups, while each group calls for its own record
 * writers. Orders and invoices also ask for an audit service each, which the invoice side wraps in
 * a trail.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { parseXml } from '@/platform/xml.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { NfeXmlAnalyzer } from './use-cases/analyze-nfe.ts';
import { FinalizePurchaseDocumentUseCase } from './use-cases/finalize-purchase-document.ts';
import { PersistSupplierUseCase } from './use-cases/persist-supplier.ts';
import { PrepareManualEntryUseCase } from './use-cases/prepare-manual-entry.ts';
import { PurchaseOrderDocumentService } from './use-cases/purchase-order-documents.ts';
import { PurchaseOrderService } from './use-cases/purchase-order-service.ts';
import { PurchaseTrail } from './use-cases/purchase-trail.ts';
import { ReopenPurchaseDocumentUseCase } from './use-cases/reopen-purchase-document.ts';
import { ReplenishmentRecommendationsUseCase } from './use-cases/replenishment-recommendations.ts';
import { ReprocessPurchaseDocumentUseCase } from './use-cases/reprocess-purchase-document.ts';
import { ReversePurchaseDocumentUseCase } from './use-cases/reverse-purchase-document.ts';
import { SuggestPurchasesUseCase } from './use-cases/suggest-purchases.ts';

export function buildPurchasingUseCases(
  foundation: Foundation,
  company: { reloadCompanyProfile(): Promise<CompanyProfile> },
) {
  // The profile goes in as a callback, not as a value, and the arrow keeps `company` as the
  // receiver of the call.
  return {
    fornecedoresUseCases: {
      persistSupplier: new PersistSupplierUseCase(foundation.createRecordWriters(), foundation.stores),
    },
    comprasUseCases: {
      ...buildOrderUseCases(foundation),
      documents: new PurchaseOrderDocumentService(() => company.reloadCompanyProfile()),
    },
    importacaoXmlUseCases: buildInvoiceUseCases(foundation),
  };
}

/** What the clinic buys. */
function buildOrderUseCases({ stores, createRecordWriters, createAuditService }: Foundation) {
  // Both factories are called here detached from their foundation, so they must not depend on
  // `this`.
  return {
    replenishment: new ReplenishmentRecommendationsUseCase(stores),
    suggestions: new SuggestPurchasesUseCase(stores),
    mutations: new PurchaseOrderService({
      stores,
      records: createRecordWriters(),
      audit: createAuditService(),
      transaction: writingTo('purchaseOrders'),
    }),
  };
}

/** What becomes of a supplier's invoice. */
function buildInvoiceUseCases({ stores, createRecordWriters, createAuditService }: Foundation) {
  // One trail serves finalizing, reopening, reprocessing and reversing alike.
  const trail = new PurchaseTrail(createAuditService());
  // Finalizing, reprocessing and reversing share these writers and this transaction; a store that
  // one of them starts to write has to be named here for all three.
  const work = {
    stores,
    records: createRecordWriters(),
    trail,
    transaction: writingTo(
      ...(['suppliers', 'products', 'inventoryMovements', 'payableTitles', 'xmlImports'] as const),
      'vaccineRecords',
    ),
  };
  // Built ahead of the result because reprocessing receives this very instance, the same one that
  // callers get as `finalize`.
  const finalize = new FinalizePurchaseDocumentUseCase(work);
  return {
    analyze: new NfeXmlAnalyzer(stores.products, parseXml),
    prepareManualEntry: new PrepareManualEntryUseCase(stores),
    finalize,
    reopen: new ReopenPurchaseDocumentUseCase({
      documents: stores.xmlImportsKV,
      trail,
      transaction: transactionOver('xmlImports', 'auditEvents'),
    }),
    reprocess: new ReprocessPurchaseDocumentUseCase({ ...work, finalize }),
    reverse: new ReversePurchaseDocumentUseCase(work),
  };
}
