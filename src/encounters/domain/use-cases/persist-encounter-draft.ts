import { VACCINATION_PARTS, type VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { isNonBlankText, type PlainObject } from '@/lib/values.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { layChangesOver, listChangedParts } from '@/sync/model/record-parts.ts';
import { withAnimalClinicalSnapshots } from '../model/animal-clinical-snapshots.ts';
import { splitEncounterByAnimal } from '../model/animal-group.ts';
import type { Encounter } from '../model/encounter.ts';
import { ENCOUNTER_PARTS } from '../model/encounter-parts.ts';
import { joinAnimals } from '../model/joined-animals.ts';
import { rememberReplacement } from '../model/replaced-animal.ts';
import {
  canChangeResponsibleVeterinarian,
  type ResponsibleChangeRights,
} from '../model/responsible-change.ts';
import { isOpenEncounterStatus } from '../model/status.ts';
import type { EncounterActor, EncounterRecords } from './encounter-records.ts';
import type { VisitVaccinations } from './visit-vaccinations.ts';

export interface PersistEncounterDraftInput extends Partial<ResponsibleChangeRights> {
  /** As typed. */
  encounter: Encounter;
  /** As the form last loaded it: only what differs from this is stored. */
  editedFrom: Encounter;
  vaccineRecordsToUpsert?: readonly VaccineRecord[] | undefined;
  actor: EncounterActor;
}

interface PersistEncounterDraftDependencies {
  stores: Pick<Stores, 'encounters' | 'vaccineRecords' | 'syncRecords'>;
  records: Pick<RecordWriters, 'encounters' | 'vaccineRecords'>;
  encounterRecords: EncounterRecords;
  vaccinations: VisitVaccinations;
  /** Over encounters, their lines and vaccine records. */
  transaction: TransactionRunner;
}

/** Stores what somebody wrote in a visit, beside what others wrote in it meanwhile. */
export class PersistEncounterDraftUseCase {
  private readonly deps: PersistEncounterDraftDependencies;

  constructor(deps: PersistEncounterDraftDependencies) {
    this.deps = deps;
  }

  /** Gives the visit as it is now stored. A text that somebody else changed too is refused, under its field's name. */
  execute(input: PersistEncounterDraftInput) {
    return answer(async () => ({ encounter: await this.deps.transaction.run(() => this.persist(input)) }));
  }

  private async persist(input: PersistEncounterDraftInput): Promise<Encounter> {
    const { stores, records } = this.deps;
    const { encounter: typed, vaccineRecordsToUpsert = [] } = input;
    const now = new Date().toISOString();
    const stored = await stores.encounters.getById(typed.id);
    const encounter = mergeTyped(input, stored, now);
    const isKnownToServer = isNonBlankText(
      (await stores.syncRecords.getByEntity('encounters', typed.id))?.remoteRevision,
    );
    const changesResponsible =
      isKnownToServer && stored?.responsibleUserId.trim() !== encounter.responsibleUserId.trim();
    if (changesResponsible && !canChangeResponsibleVeterinarian(input)) {
      refuse('Somente administrador/master reautenticado pode alterar o veterinário responsável.');
    }
    const [saved] = await Promise.all([
      records.encounters.put(encounter),
      this.deleteChildren(stored, now),
      ...vaccineRecordsToUpsert.map((record) => this.recordVaccination(record)),
    ]);
    const vaccineRecordsDeleted = await this.deps.vaccinations.settle(saved, now);
    const save = { stored, saved, vaccineRecordsDeleted, isKnownToServer, changesResponsible, now };
    await this.audit(input, save);
    return saved;
  }

  /**
   * Of a vaccination that is known already only the next date is typed in the visit. All else follows from it: what a
   * colleague corrected in the animal's history, or took out of it, stands.
   */
  private async recordVaccination(record: VaccineRecord): Promise<void> {
    const { stores, records } = this.deps;
    const { nextBoosterAt } = record;
    const stored = await stores.vaccineRecords.getById(record.id);
    if (!stored) {
      await records.vaccineRecords.put(record);
      return;
    }
    const { responsibleUserId } = stored;
    const followed = { ...stored, ...record, responsibleUserId, nextBoosterAt: stored.nextBoosterAt };
    if (listChangedParts(stored, followed, VACCINATION_PARTS).length > 0)
      await records.vaccineRecords.carryOver(record.id, () => followed);
    if (nextBoosterAt !== stored.nextBoosterAt)
      await records.vaccineRecords.change(record.id, (known = record) => ({ ...known, nextBoosterAt }));
  }

  /** They show the visit as it was; its next change of status writes them anew. A closed visit keeps them. */
  private async deleteChildren(stored: Encounter | undefined, now: string): Promise<void> {
    if (!stored || !isOpenEncounterStatus(stored.status)) return;
    const { stores, records } = this.deps;
    const children = stored.groupMeta.childEncounterIds.map((id) => stores.encounters.getById(id));
    for (const child of await Promise.all(children)) {
      if (!child || child.id === stored.id || child.deletedAt) continue;
      await records.encounters.put({ ...child, deletedAt: now });
    }
  }

  private async audit(input: PersistEncounterDraftInput, save: Save): Promise<void> {
    const { encounterRecords } = this.deps;
    const { stored, saved, isKnownToServer, now } = save;
    const { encounterNumber, status } = saved;
    const { vaccineRecordsToUpsert = [] } = input;
    const record = (eventType: string, payload: PlainObject) =>
      encounterRecords.audit(input.actor, now, {
        entityName: 'encounter',
        entityId: saved.id,
        eventType,
        payload,
      });
    await record('encounter_saved', {
      status,
      staleChildEncounterIds: stored?.groupMeta.childEncounterIds ?? [],
      vaccineRecordsUpserted: vaccineRecordsToUpsert.map(({ id }) => id),
      vaccineRecordsDeleted: save.vaccineRecordsDeleted,
    });
    await record(isKnownToServer ? 'encounter_updated' : 'encounter_created', {
      encounterNumber,
      status,
      clientId: saved.clientId,
      clientName: saved.clientName,
      animalIds: saved.animalIds,
      vaccineRecordsCount: vaccineRecordsToUpsert.length,
    });
    if (!stored || !isKnownToServer) return;
    if (save.changesResponsible) {
      await record('atendimento_responsavel_alterado', {
        encounterNumber,
        previousResponsibleUserId: stored.responsibleUserId,
        newResponsibleUserId: saved.responsibleUserId,
        policy: 'admin_master_step_up_required',
      });
    }
    if (stored.discountAmount !== saved.discountAmount) {
      await record('atendimento_desconto_aplicado', {
        encounterNumber,
        previousDiscountAmount: stored.discountAmount,
        previousDiscountType: stored.discountType,
        newDiscountAmount: saved.discountAmount,
        newDiscountType: saved.discountType,
      });
    }
  }
}

interface Save {
  stored: Encounter | undefined;
  saved: Encounter;
  vaccineRecordsDeleted: readonly string[];
  /** Until the server knows a visit, whoever saves it is still creating it. */
  isKnownToServer: boolean;
  changesResponsible: boolean;
  now: string;
}

function mergeTyped(
  { encounter: typed, editedFrom }: PersistEncounterDraftInput,
  stored: Encounter | undefined,
  now: string,
): Encounter {
  const merged = stored
    ? rememberReplacement(
        joinAnimals(layChangesOver(stored, { opened: editedFrom, typed }, ENCOUNTER_PARTS), [stored, typed]),
        stored,
      )
    : typed;
  const { rootEncounter } = splitEncounterByAnimal({
    ...merged,
    // Two windows that save the same draft each bring a number of their own.
    encounterNumber: stored?.encounterNumber || merged.encounterNumber,
    // Discarded in another window: whoever still writes in it wants it.
    ...(merged.deletedAt && { deletedAt: null }),
  });
  return withAnimalClinicalSnapshots(rootEncounter, rootEncounter.encounterDate || now);
}
