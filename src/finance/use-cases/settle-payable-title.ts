/*
 * Settles a payable title from a form. Checking and building both happen within the `change`
 * callback, on the title that it is handed, so the decision and the new record rest on the same
 * state. `answerStored` gets the message and code for a failure along with the work itself.
 */
import { refuse } from '@/lib/refusal.ts';
import type { RecordWriters } from '@/store/types.ts';
import {
  buildSettledPayableTitle,
  type PayableSettlementForm,
  validatePayableSettlement,
} from '../model/payable-settlement.ts';
import { answerStored, refuseInvalid } from './finance-answers.ts';

export interface SettlePayableTitleInput {
  titleId: string;
  form: PayableSettlementForm;
}

export class SettlePayableTitleUseCase {
  private readonly records: Pick<RecordWriters, 'payableTitles'>;

  constructor(records: Pick<RecordWriters, 'payableTitles'>) {
    this.records = records;
  }

  /** Checks the title as it is now stored: another window may have paid a part of it meanwhile. */
  execute({ titleId, form }: SettlePayableTitleInput) {
    return answerStored('Falha ao registrar a baixa.', 'PERSIST_ERROR', async () => ({
      title: await this.records.payableTitles.change(titleId, (title) => {
        if (!title) return refuse('Título não encontrado.', { code: 'VALIDATION_ERROR' });
        if (title.status === 'cancelled')
          return refuse('O título foi cancelado e não aceita baixa.', { code: 'VALIDATION_ERROR' });
        // The result isn't looked at, so an invalid form has to end here by a throw; otherwise the
        // next line would build the settled title.
        refuseInvalid(validatePayableSettlement(form, title));
        return buildSettledPayableTitle(title, form, new Date().toISOString());
      }),
    }));
  }
}
