/*
 * Marks a payable title as cancelled instead of deleting it. The checks run inside the store's
 * change callback, on the title handed to it there, and the returned copy is the new record.
 */
import type { RecordWriters } from '@/store/types.ts';
import { mayCancelPayable } from '../model/payable-status.ts';
import { answerStored, refuseWith } from './finance-answers.ts';

/** For an expense that was mistyped: it would be owed for good, or settled with money that nobody paid. */
export class CancelPayableTitleUseCase {
  private readonly records: Pick<RecordWriters, 'payableTitles'>;

  constructor(records: Pick<RecordWriters, 'payableTitles'>) {
    this.records = records;
  }

  execute({ titleId }: { titleId: string }) {
    return answerStored('Falha ao cancelar o título.', 'PERSIST_ERROR', async () => ({
      title: await this.records.payableTitles.change(titleId, (title) => {
        // An unknown id must be refused here: without a title there is nothing to check or to
        // copy.
        if (!title) return refuseWith('NOT_FOUND', 'Título não encontrado.');
        if (!mayCancelPayable(title))
          return refuseWith(
            'INVALID_OPERATION',
            'Só um título lançado à mão e ainda sem pagamento pode ser cancelado.',
          );
        return { ...title, status: 'cancelled', updatedAt: new Date().toISOString() };
      }),
    }));
  }
}
