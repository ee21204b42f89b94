import type { PurchaseDocument } from '../model/document.ts';
import { isPurchaseDocumentEffective } from '../model/document-status.ts';
import { closeTitle, planInvoiceTitles } from '../model/invoice-titles.ts';
import { settlePurchaseLines } from '../model/settled-lines.ts';
import type { PurchaseWorkDependencies } from './finalize-purchase-document.ts';
import { readOtherPurchases } from './other-purchases.ts';
import { storePurchaseMovements } from './store-purchase-movements.ts';

interface SettlementDependencies extends Omit<PurchaseWorkDependencies, 'trail'> {
  getDeviceId(): string;
}

/**
 * Two people corrected, reversed or entered one invoice without a network. What it then says decides about its goods
 * and its bills. Every device finds that out by itself, and comes to the same result.
 */
export class InvoiceSettlement {
  private readonly deps: SettlementDependencies;

  constructor(deps: SettlementDependencies) {
    this.deps = deps;
  }

  async settle(documentKey: string): Promise<void> {
    const { stores, records, transaction, getDeviceId } = this.deps;
    await transaction.run(async () => {
      const document = await stores.xmlImportsKV.get(documentKey, null);
      const isReversed = document?.status === 'ESTORNADO_COMPENSATORIAMENTE';
      if (!document || !(isReversed || isPurchaseDocumentEffective(document.status))) return;
      const now = new Date().toISOString();
      const movements = await stores.inventoryMovements.listByPurchase(documentKey);
      // What earlier versions entered may have bills that nobody could tell from its invoice.
      if (isReversed || movements.some(({ deviceId }) => deviceId)) await this.settleTitles(document, now);
      const productIds = [...new Set(movements.map(({ productId }) => productId))];
      const products = await stores.products.getMany(productIds);
      const invoice = { document, products, movements, deviceId: getDeviceId(), now };
      const touched = settlePurchaseLines({ ...invoice, others: [] }).products.map(({ id }) => id);
      // Ten years of movements are read only of goods that nothing else explains.
      const others = await readOtherPurchases(stores, documentKey, touched);
      const settled = settlePurchaseLines({ ...invoice, others });
      for (const product of settled.products) await records.products.put(product);
      const { products: moved, movements: changed } = settled;
      await storePurchaseMovements(this.deps, { document, products: moved, movements, others, changed });
    });
  }

  private async settleTitles(document: PurchaseDocument, now: string): Promise<void> {
    const { stores, records } = this.deps;
    const titles = await stores.payableTitles.getBySourceKey(document.documentKey);
    const [first] = titles;
    if (!first) return;
    const supplier = { id: first.supplierId, legalName: first.supplierName };
    const settled =
      document.status === 'ESTORNADO_COMPENSATORIAMENTE'
        ? titles.map(closeTitle)
        : planInvoiceTitles({ document, supplier, titles, now }).changed;
    for (const title of settled) {
      const stored = titles.find(({ id }) => id === title.id);
      // One that is missing is still on its way.
      if (stored && stored !== title) await records.payableTitles.put(title);
    }
  }
}
