import { createId } from '@/lib/ids.ts';
import { answer, refuseErrors } from '@/lib/refusal.ts';
import { taxNumberOf } from '@/lib/tax-numbers.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import { applySupplierForm, type SupplierForm } from '../model/supplier-form.ts';
import { supplierDisplayName } from '../model/supplier-lookup.ts';

export interface PersistSupplierInput {
  /** The supplier that the form was opened for; without one, a new one is registered. */
  id?: string | undefined;
  /** What was typed. */
  changes: Partial<SupplierForm>;
}

export class PersistSupplierUseCase {
  private readonly records: Pick<RecordWriters, 'suppliers'>;
  private readonly stores: Pick<Stores, 'suppliers'>;

  constructor(records: Pick<RecordWriters, 'suppliers'>, stores: Pick<Stores, 'suppliers'>) {
    this.records = records;
    this.stores = stores;
  }

  execute({ id = createId('supplier'), changes }: PersistSupplierInput) {
    return answer(async () => {
      const digits = taxNumberOf(changes.document ?? '');
      const bearer = digits ? await this.stores.suppliers.getByDocumentDigits(digits) : undefined;
      // Invoices find their supplier by it: of two that bear it, either would be owed the debt.
      if (bearer && bearer.id !== id) {
        refuseErrors({ document: `CNPJ/CPF já cadastrado: ${supplierDisplayName(bearer)}.` });
      }
      return {
        record: await this.records.suppliers.change(id, (stored) => applySupplierForm(stored, changes, id)),
      };
    });
  }
}
