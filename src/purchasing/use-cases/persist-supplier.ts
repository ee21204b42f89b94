import { createId } from '@/lib/ids.ts';
import { answer } from '@/lib/refusal.ts';
import type { RecordWriters } from '@/store/types.ts';
import { applySupplierForm, type SupplierForm } from '../model/supplier-form.ts';

export interface PersistSupplierInput {
  /** The supplier that the form was opened for; without one, a new one is registered. */
  id?: string | undefined;
  /** What was typed. */
  changes: Partial<SupplierForm>;
}

export class PersistSupplierUseCase {
  private readonly records: Pick<RecordWriters, 'suppliers'>;

  constructor(records: Pick<RecordWriters, 'suppliers'>) {
    this.records = records;
  }

  execute({ id = createId('supplier'), changes }: PersistSupplierInput) {
    return answer(async () => ({
      record: await this.records.suppliers.change(id, (stored) => applySupplierForm(stored, changes, id)),
    }));
  }
}
