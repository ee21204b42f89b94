/*
 * Works out the records a repair plan leads to: corrected visits, retired copies, new visits with
 * their lines, and animals with gaps filled. The functions store nothing and return new objects,
 * leaving the ones passed in as they were. The caller supplies the time, so all records of one run
 * can carry the same stamp. Fixes and enrichments hand back the very object they got when nothing
 * changes, so a caller can tell by identity whether there is anything to save.
 */
import { createEncounterRecord, type Encounter } from '@/encounters/domain/model/encounter.ts';
import {
  ENCOUNTER_ITEM_SCHEMA_VERSION,
  type EncounterItem,
  normalizeEncounterItem,
} from '@/encounters/domain/model/item.ts';
import { createId } from '@/lib/ids.ts';
import { roundMoney } from '@/lib/money.ts';
import { refuse } from '@/lib/refusal.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { animalSearchText } from '@/patients/model/owner-shares.ts';
import type {
  LegacyAnimalEnrichment,
  LegacyEncounterCreation,
  LegacyFixFields,
  LegacyPlanItem,
} from './legacy-repair-plan.ts';

/** What applying a repair plan did, or would do. */
export interface LegacyRepairResult {
  encountersFixed: number;
  encountersMerged: number;
  duplicatesRemoved: number;
  encountersCreated: number;
  itemsRewritten: number;
  itemsRemoved: number;
  kmRestored: number;
  animalsLinked: number;
  animalsEnriched: number;
  /** What the plan names and this device doesn't have. */
  skippedNotFound: string[];
  dryRun: boolean;
}

/** Gives the same visit when nothing of it changes. */
export function applyEncounterFix(encounter: Encounter, fix: LegacyFixFields, now: string): Encounter {
  const { clinicalRecord } = encounter;
  // Only null and undefined fall back to the stored value, so a kmRidden of 0 in the plan replaces
  // a stored 12. The item fields of the fix are not handled here.
  const changed: Encounter = {
    ...encounter,
    encounterDate: fix.encounterDate ?? encounter.encounterDate,
    kmRidden: fix.kmRidden ?? encounter.kmRidden,
    kmRateApplied: fix.kmRateApplied ?? encounter.kmRateApplied,
    clinicalRecord: {
      ...clinicalRecord,
      additionalNotes: noteUnregistered(clinicalRecord.additionalNotes, fix.unregisteredAnimalNames),
    },
  };
  // The order of the ids matters: a,b against b,a counts as a change.
  if (fix.animalIds && fix.animalIds.join('|') !== encounter.animalIds.join('|')) {
    changed.animalIds = fix.animalIds;
    changed.animalNames = fix.animalNames ?? encounter.animalNames;
  }
  // Spreading keeps the order of the keys, so equal content gives equal text. The new updatedAt is
  // added after the comparison; inside it, every visit would look changed.
  return JSON.stringify(changed) === JSON.stringify(encounter) ? encounter : { ...changed, updatedAt: now };
}

function noteUnregistered(notes: string, names: readonly string[] = []): string {
  if (names.length === 0) return notes;
  const note = `Animais do registro original sem cadastro: ${names.join(', ')}.`;
  // Keeps a second run of the same plan from adding the sentence again.
  if (notes.includes(note)) return notes;
  return notes ? `${notes} ${note}` : note;
}

/** Takes a copy out of use; why stays readable in it. */
export function retireCopy(copy: Encounter, keptId: string, planId: string, now: string): Encounter {
  const reason = `Cópia gerada pelo rateio por animal da importação Marendo; consolidada em ${keptId} (plano ${planId}).`;
  const locationNote = copy.locationNote ? `${copy.locationNote} | ${reason}` : reason;
  return { ...copy, locationNote, deletedAt: now, updatedAt: now };
}

export function buildPlannedEncounter(creation: LegacyEncounterCreation, now: string): Encounter {
  const { id, encounterNumber, clientId, clientName, encounterDate, animalIds, animalNames } = creation;
  // Validation lets a creation without names through, so it is stopped here, before a visit is
  // built.
  if (!animalNames) refuse(`O plano não traz os nomes dos animais do atendimento ${encounterNumber}.`);
  const encounter = createEncounterRecord(clientId, clientName, 'system.migrated', {
    encounterNumber,
    initialStatus: 'in_progress',
    now,
  });
  // What follows the spread wins over the fresh record: the plan's id replaces the generated one,
  // and in_progress becomes completed. The plan has one date, which serves as visit, opening and
  // completion time.
  return {
    ...encounter,
    id,
    animalIds,
    animalNames,
    status: 'completed',
    encounterDate,
    location: 'campo',
    clinicalRecord: {
      ...encounter.clinicalRecord,
      chiefComplaint: creation.chiefComplaint,
      anamnesis: creation.clinicalNarrative,
    },
    kmRidden: creation.kmRidden,
    kmRateApplied: creation.kmRateApplied,
    openedAt: encounterDate,
    completedAt: encounterDate,
  };
}

export function buildPlanEncounterItems(
  encounterId: string,
  items: readonly LegacyPlanItem[],
  now: string,
): EncounterItem[] {
  // Every call makes new ids, so calling twice for one visit gives two separate sets of lines. The
  // total is rounded per line, as 3 times 0.1 would otherwise give 0.30000000000000004.
  return items.map((item) =>
    normalizeEncounterItem({
      ...item,
      id: createId('enc_item'),
      schemaVersion: ENCOUNTER_ITEM_SCHEMA_VERSION,
      encounterId,
      catalogItemCode: '',
      totalPrice: roundMoney(item.unitPrice * item.quantity),
      createdAt: now,
      updatedAt: now,
      deletedAt: null,
    }),
  );
}

/** Fills what is empty; what somebody entered stays. Gives the same animal when there is nothing to fill. */
export function enrichAnimal(animal: Animal, known: LegacyAnimalEnrichment, now: string): Animal {
  // A breed of two spaces counts as empty and gets filled; a coat already entered is left out even
  // when the plan has another.
  const fields = (['birthDate', 'breed', 'coat'] as const).filter(
    (field) => known[field] && !animal[field].trim(),
  );
  if (fields.length === 0) return animal;
  const filled = { ...animal, updatedAt: now };
  for (const field of fields) filled[field] = known[field] ?? '';
  // Built from the filled animal, so that the search text can't lag behind the new values.
  return { ...filled, normalizedSearch: animalSearchText(filled) };
}
