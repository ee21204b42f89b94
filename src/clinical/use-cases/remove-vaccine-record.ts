import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters } from '@/store/types.ts';

/** Removed records stay stored, so that other devices learn of it and the removal can be undone. */
export class RemoveVaccineRecordUseCase {
  private readonly records: Pick<RecordWriters, 'vaccineRecords'>;

  constructor(records: Pick<RecordWriters, 'vaccineRecords'>) {
    this.records = records;
  }

  execute(id: string) {
    return this.mark(id, new Date().toISOString());
  }

  undo(id: string) {
    return this.mark(id, null);
  }

  private mark(id: string, deletedAt: string | null) {
    return answer(async () => {
      const record = await this.records.vaccineRecords.change(id, (stored) =>
        stored ? { ...stored, deletedAt } : refuse('Registro vacinal não encontrado.'),
      );
      return { record };
    });
  }
}
