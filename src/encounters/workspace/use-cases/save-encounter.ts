import type { AuditWriter } from '@/audit/model/event.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { passToReplacement, rememberReplacement } from '@/encounters/domain/model/replaced-animal.ts';
import type { ResponsibleChangeRights } from '@/encounters/domain/model/responsible-change.ts';
import { isOpenEncounterStatus } from '@/encounters/domain/model/status.ts';
import { type Colleague, veterinarianName } from '@/identity/model/veterinarian.ts';
import { isFarAhead } from '@/lib/dates.ts';
import { answer, orRefuse, refuse } from '@/lib/refusal.ts';
import { clientDisplayName } from '@/patients/model/client.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { type EncounterForm, layFormOver } from '../model/encounter-form.ts';
import {
  listVaccinations,
  toVaccineRecord,
  type VaccinatingVisit,
  type Vaccination,
} from '../model/vaccinations.ts';
import type { VisitOperations } from '../model/visit-operations.ts';
import { dropInlineFile, type VisitFileStore, VisitFiles } from './visit-files.ts';

interface EditedEncounter {
  encounterId: string;
  /** The form as it was opened and as it is typed. */
  edited: { opened: EncounterForm; typed: EncounterForm };
}

export interface SaveEncounterInput extends EditedEncounter, ResponsibleChangeRights {
  /** Next dates of the vaccines, by the vaccination's record; others keep theirs. */
  boosters?: Readonly<Record<string, string>> | undefined;
  /** Of the company, for a visit without a rate of its own. */
  kmRate: number;
  actor: { id: string; login?: string | undefined };
  /** Who saves it. The certificate names the visit's veterinarian, where that is somebody else. */
  vaccinatedBy: Colleague | null;
}

interface SaveEncounterDependencies {
  stores: Pick<
    Stores,
    'encounters' | 'encounterItems' | 'clients' | 'animals' | 'products' | 'vaccineRecords' | 'users'
  >;
  visits: VisitOperations;
  audit: AuditWriter;
  files: VisitFileStore;
  /** Over visits with their lines, money and stock, vaccinations, and the numbering. */
  transaction: TransactionRunner;
}

/** Stores what is typed into a visit with its number, its vaccinations and its stock: all of it, or nothing. */
export class SaveEncounterUseCase {
  private readonly deps: SaveEncounterDependencies;
  private readonly files: VisitFiles;

  constructor(deps: SaveEncounterDependencies) {
    this.deps = deps;
    this.files = new VisitFiles(deps.files);
  }

  async execute(input: SaveEncounterInput) {
    const before = await this.deps.stores.encounters.getById(input.encounterId);
    // A file is stored before the transaction: waiting for it inside would end that early.
    const fileKeys = before ? await this.files.storeInlineFiles(before) : new Map<string, string>();
    const saved = await answer(() => this.deps.transaction.run(() => this.save(input, fileKeys)));
    if (saved.success && before) await this.files.deleteUnused(before, saved.encounter);
    return saved;
  }

  /** What is added to a finalised visit, or taken from it, stays on record. */
  private async auditAddendum(stored: Encounter, saved: Encounter, actor: SaveEncounterInput['actor']) {
    const namesOfMissing = (from: Encounter, others: Encounter) =>
      from.attachments
        .filter(({ id }) => !others.attachments.some((other) => other.id === id))
        .map(({ fileName }) => fileName);
    const [incluidos, removidos] = [namesOfMissing(saved, stored), namesOfMissing(stored, saved)];
    if (stored.status !== 'completed' || incluidos.length + removidos.length === 0) return;
    await this.deps.audit.capture({
      entityName: 'encounters',
      entityId: saved.id,
      eventType: 'encounter.attachment.addendum',
      module: 'encounters',
      actor,
      payload: {
        encounterNumber: saved.encounterNumber,
        statusNoMomento: saved.status,
        incluidos,
        removidos,
      },
      sensitivity: 'confidential',
      retentionClass: 'regulated',
    });
  }

  /** Whom the visit vaccinates if it is saved as typed. */
  async listVaccinations({ encounterId, edited }: EditedEncounter): Promise<Vaccination[]> {
    const stored = await this.find(encounterId);
    const { encounter } = layFormOver(stored, edited);
    return this.listGiven(encounter, stored);
  }

  private async save(input: SaveEncounterInput, fileKeys: ReadonlyMap<string, string>) {
    const { createEncounter, persistEncounterDraft, applyEncounterItemInventory } = this.deps.visits;
    const { encounterId, edited, boosters = {}, kmRate, vaccinatedBy, ...rights } = input;
    const stored = await this.find(encounterId);
    const { editedFrom, encounter: written } = layFormOver(stored, edited);
    const attachments = written.attachments.map((file) => dropInlineFile(file, fileKeys));
    const encounter = { ...written, attachments };
    if (!isOpenEncounterStatus(stored.status)) {
      // Files can still be added to a closed visit; its notes and its bill stand.
      const addendum = { ...stored, attachments };
      const saved = orRefuse(
        await persistEncounterDraft.execute({ ...rights, encounter: addendum, editedFrom: stored }),
      );
      await this.auditAddendum(stored, saved.encounter, rights.actor);
      return saved;
    }
    // Where the device's own clock is years behind, others' visits can still be written.
    if (encounter.encounterDate !== stored.encounterDate && isFarAhead(encounter.encounterDate))
      refuse('Confira o ano em “Data e Hora”.');
    const veterinarian = await this.findVeterinarian(encounter);
    const vaccinations = await this.listGiven(encounter, stored);
    const vaccineRecordsToUpsert = vaccinations.map((vaccination) => {
      const nextBoosterAt = boosters[vaccination.recordId] ?? vaccination.nextBoosterAt;
      // Begun at the desk, a visit has none yet. Who only bills it later vaccinated nobody.
      const signer = veterinarian ?? (vaccination.original ? null : vaccinatedBy);
      return toVaccineRecord({ ...vaccination, nextBoosterAt }, encounter, signer);
    });
    const saved = orRefuse(
      await persistEncounterDraft.execute({
        ...rights,
        encounter: {
          ...encounter,
          ...(encounter.clientId !== editedFrom.clientId && (await this.findClient(encounter))),
          // Before there is any, nothing is fixed: a rate that the clinic had mistyped would stay with no field to correct it.
          kmRateApplied: encounter.kmRidden > 0 ? encounter.kmRateApplied || kmRate : 0,
          encounterNumber:
            encounter.encounterNumber || (await createEncounter.reserveNumberForCommit(encounterId)),
        },
        editedFrom,
        vaccineRecordsToUpsert,
      }),
    );
    orRefuse(await applyEncounterItemInventory.execute({ encounterId }));
    return saved;
  }

  private async find(encounterId: string): Promise<Encounter> {
    return (await this.deps.stores.encounters.getById(encounterId)) ?? refuse('Atendimento não encontrado.');
  }

  /** The name may have been corrected since the client was chosen, or the client merged: nobody bills an archived one. */
  private async findClient(visit: Encounter): Promise<Partial<Encounter>> {
    const { clients } = this.deps.stores;
    const chosen = await clients.getById(visit.clientId);
    const client = chosen?.mergedIntoId ? await clients.getById(chosen.mergedIntoId) : chosen;
    return client ? { clientId: client.id, clientName: clientDisplayName(client) } : {};
  }

  private async findVeterinarian({ responsibleUserId }: Encounter): Promise<Colleague | null> {
    const responsible = (await this.deps.stores.users.getById(responsibleUserId)) ?? null;
    return veterinarianName(responsible) ? responsible : null;
  }

  /** Not those that somebody took out of an animal's history: the next save would vaccinate it after all. */
  private async listGiven(encounter: Encounter, stored: Encounter): Promise<Vaccination[]> {
    const listed = listVaccinations(await this.readSurroundings(encounter, stored));
    const records = await this.deps.stores.vaccineRecords.getMany(listed.map(({ recordId }) => recordId));
    return listed.filter(({ recordId }) => {
      const record = records.get(recordId);
      return !record?.deletedAt || record.wentWithVisit;
    });
  }

  private async readSurroundings(encounter: Encounter, stored: Encounter): Promise<VaccinatingVisit> {
    const { stores } = this.deps;
    const lines = await stores.encounterItems.listByEncounter(encounter.id);
    const items = lines.map((line) => passToReplacement(line, rememberReplacement(encounter, stored)));
    const productIds = items.filter(({ type }) => type === 'product').map((item) => item.catalogItemId);
    const [products, animals, records] = await Promise.all([
      Promise.all([...new Set(productIds)].map((id) => stores.products.getById(id))),
      Promise.all(encounter.animalIds.map((id) => stores.animals.getById(id))),
      stores.vaccineRecords.listByEncounter(encounter.id),
    ]);
    return {
      encounter,
      stored,
      storedVeterinarian: veterinarianName(await this.findVeterinarian(stored)),
      items,
      records,
      products: products.filter((product) => product !== undefined),
      animals: animals.filter((animal) => animal !== undefined),
    };
  }
}
