import { answer, refuse } from '@/lib/refusal.ts';
import type { Stores } from '@/store/types.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { buildManualDuplicateCheck } from '../model/document-duplicates.ts';
import { autoResolvePurchaseDocument } from '../model/item-resolution.ts';
import { buildManualPurchaseDocument } from '../model/manual-entry.ts';
import type { ManualEntryForm } from '../model/manual-entry-form.ts';
import { findDuplicateEntry } from './duplicate-entries.ts';

/** Makes an invoice of what was typed from paper, and notices when it was entered before. Stores nothing. */
export class PrepareManualEntryUseCase {
  private readonly stores: Pick<Stores, 'products' | 'xmlImportsKV'>;

  constructor(stores: Pick<Stores, 'products' | 'xmlImportsKV'>) {
    this.stores = stores;
  }

  execute(form: ManualEntryForm) {
    return answer(async () => {
      const { products, xmlImportsKV } = this.stores;
      const typed = buildManualPurchaseDocument(form);
      const document = autoResolvePurchaseDocument(typed, await products.listActive());
      const duplicate = await findDuplicateEntry(xmlImportsKV, document);
      if (duplicate) {
        const manualDuplicateCheck = buildManualDuplicateCheck(document, duplicate);
        return { document: { ...document, manualDuplicateCheck } satisfies PurchaseDocument, duplicate };
      }
      // Its key would be that of the other invoice, and this one would never be stored.
      if (await xmlImportsKV.get(document.documentKey, null)) {
        refuse('Já existe uma entrada com este número interno.');
      }
      return { document, duplicate: undefined };
    });
  }
}
