/*
 * Creates or changes one vaccine record and answers with it. The form as the user sees it is what
 * gets validated, but over a stored record only the typed changes are laid, so that a field
 * changed elsewhere in the meantime keeps its newer value.
 */
import type { Colleague } from '@/identity/model/veterinarian.ts';
import { createId } from '@/lib/ids.ts';
import { answer, refuseErrors } from '@/lib/refusal.ts';
import type { RecordWriters } from '@/store/types.ts';
import {
  buildVaccineRecord,
  type VaccineForm,
  vaccineFormFromRecord,
  validateVaccineForm,
} from '../model/vaccine.ts';

export interface SaveVaccineRecordInput {
  /** None for a new record. */
  id?: string | undefined;
  /** As the user sees it. */
  form: VaccineForm;
  /** What was typed. */
  changes: Partial<VaccineForm>;
  currentUser: Colleague | null;
}

export class SaveVaccineRecordUseCase {
  private readonly records: Pick<RecordWriters, 'vaccineRecords'>;

  constructor(records: Pick<RecordWriters, 'vaccineRecords'>) {
    this.records = records;
  }

  execute({ id = createId('vaccine'), form, changes, currentUser }: SaveVaccineRecordInput) {
    return answer(async () => {
      refuseErrors(validateVaccineForm(form));
      const record = await this.records.vaccineRecords.change(id, (stored) => {
        if (!stored) return buildVaccineRecord(form, null, id, currentUser);
        // Starts from the record as it is now, not from `form`: if batch 'L-77' was stored
        // meanwhile and only notes were typed, the batch stays.
        const changed = { ...vaccineFormFromRecord(stored), ...changes };
        // Fields that only a newer version knows stay.
        return { ...stored, ...buildVaccineRecord(changed, stored, id, currentUser), deletedAt: null };
      });
      return { record };
    });
  }
}
