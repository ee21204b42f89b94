/*
 * Fills in the clinical fields of encounters that have no schema version yet. Values already
 * present are mostly kept, and defaults go only where something is missing.
 */
import { storedFields } from '@/lib/values.ts';
import { textOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 3: the first encounters had free notes; they get the fields of a clinical record. */
export async function addClinicalRecords(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  await transaction.table('encounters').rewrite((encounter) => {
    // A version marks an encounter that has these fields already, so no new row is built for it.
    if (encounter.schemaVersion) return undefined;
    // The free notes become the `anamnesis`, but only if there is no clinical record yet; the
    // spread below also leaves them in their old field.
    const { notes } = storedFields<{ notes: string }>(encounter);
    return {
      ...encounter,
      schemaVersion: 1,
      clientName: textOr(encounter.clientName),
      animalNames: Array.isArray(encounter.animalNames) ? encounter.animalNames : [],
      responsibleUserId: textOr(encounter.responsibleUserId, 'system.local'),
      location: encounter.location ?? 'clinica',
      locationNote: textOr(encounter.locationNote),
      clinicalRecord: encounter.clinicalRecord ?? {
        chiefComplaint: '',
        anamnesis: textOr(notes),
        physicalExam: '',
        diagnosis: '',
        treatmentPlan: '',
        prognosis: '',
        additionalNotes: '',
      },
      openedAt: textOr(encounter.openedAt ?? encounter.createdAt, now),
      completedAt: encounter.completedAt ?? null,
      cancelledAt: encounter.cancelledAt ?? null,
    };
  });
}
