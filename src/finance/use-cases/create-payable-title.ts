/*
 * Records an expense entered by hand as a payable title. The input is validated, turned into a
 * title and stored, with failures answered through answerStored.
 */
import type { RecordWriters } from '@/store/types.ts';
import {
  buildManualPayableTitle,
  type ManualPayableInput,
  validateManualPayable,
} from '../model/manual-payable.ts';
import { answerStored, refuseInvalid } from './finance-answers.ts';

export class CreatePayableTitleUseCase {
  private readonly records: Pick<RecordWriters, 'payableTitles'>;

  constructor(records: Pick<RecordWriters, 'payableTitles'>) {
    this.records = records;
  }

  execute({ payable, now = new Date().toISOString() }: { payable: ManualPayableInput; now?: string }) {
    return answerStored('Falha ao lançar o título a pagar.', 'PERSIST_ERROR', async () => {
      // Throws on the first error found, so the builder below only gets input that passed
      // validation.
      refuseInvalid(validateManualPayable(payable));
      const title = buildManualPayableTitle(payable, now);
      return { title: await this.records.payableTitles.put(title) };
    });
  }
}
