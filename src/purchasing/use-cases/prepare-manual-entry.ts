import { findNoNumber } from '@/lib/money-input.ts';
import { answer, refuseErrors } from '@/lib/refusal.ts';
import type { Stores } from '@/store/types.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { buildManualDuplicateCheck } from '../model/document-duplicates.ts';
import { hasDownstreamImpact } from '../model/document-status.ts';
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
      refuseErrors(findErrors(form, typed));
      // Its key would be that of the other invoice, and this one would never be stored.
      if (await xmlImportsKV.get(typed.documentKey, null)) {
        refuseErrors({ internalDocumentNumber: 'Já existe uma entrada com este número interno.' });
      }
      const document = autoResolvePurchaseDocument(typed, await products.listActive());
      const duplicate = await findDuplicateEntry(xmlImportsKV, document);
      return { document: noteDuplicate(document, duplicate), duplicate };
    });
  }

  /** Somebody else may have entered the same invoice while this one was reviewed. */
  async compareAgain(document: PurchaseDocument): Promise<PurchaseDocument> {
    if (document.manualDuplicateCheck || hasDownstreamImpact(document)) return document;
    return noteDuplicate(document, await findDuplicateEntry(this.stores.xmlImportsKV, document));
  }
}

function noteDuplicate(document: PurchaseDocument, duplicate: PurchaseDocument | undefined) {
  if (!duplicate) return document;
  return { ...document, manualDuplicateCheck: buildManualDuplicateCheck(document, duplicate) };
}

/** Asked for only at the end, they would cost the lines their links: each preparation begins anew. */
function findErrors({ items, installments }: ManualEntryForm, document: PurchaseDocument) {
  const undated = installments.find(({ unreadableDueAt }) => unreadableDueAt);
  return {
    supplierLegalName: document.supplierPayload.legalName.trim() ? undefined : 'Informe o fornecedor.',
    supplierDocument: document.supplierDocumentDigits ? undefined : 'Informe o CNPJ ou CPF do fornecedor.',
    items: findNoNumber(
      items.map(({ description, quantity, unitCost }) => ({
        [`Quantidade de ${description}`]: quantity,
        [`Custo unitário de ${description}`]: unitCost,
      })),
    ),
    installments: undated
      ? `Parcela ${undated.number} — ${undated.unreadableDueAt}`
      : findNoNumber(installments.map(({ number, amount }) => ({ [`Parcela ${number}`]: amount }))),
  };
}
