import { buildVaccineEncounterRecordId, doseOf, lotsOf, renameLot } from '@/clinical/model/vaccine.ts';
import { followReplaced, passVaccination } from '@/clinical/model/vaccine-record.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { Encounter } from '../model/encounter.ts';
import type { EncounterItem } from '../model/item.ts';
import { normalizeBatchAllocations } from '../model/item-stock-state.ts';
import { passToReplacement } from '../model/replaced-animal.ts';
import { findAllocationLot } from '../model/stock-lots.ts';

/** What a visit's lines say about vaccinations holds only while the visit does. */
export class VisitVaccinations {
  private readonly stores: Pick<
    Stores,
    'encounterItems' | 'inventoryMovements' | 'products' | 'vaccineRecords'
  >;
  private readonly records: Pick<RecordWriters, 'encounterItems' | 'vaccineRecords'>;

  constructor(
    stores: Pick<Stores, 'encounterItems' | 'inventoryMovements' | 'products' | 'vaccineRecords'>,
    records: Pick<RecordWriters, 'encounterItems' | 'vaccineRecords'>,
  ) {
    this.stores = stores;
    this.records = records;
  }

  /** Takes out of the animals' histories what wasn't given after all, and brings back what was. Tells what went. */
  async settle(visit: Encounter, now: string): Promise<string[]> {
    const { id, animalIds } = visit;
    const { vaccineRecords } = this.stores;
    const lines = await this.listLines(visit);
    const given = lines.flatMap((line) =>
      animalIds.filter(isTreatedBy(line)).map((each) => buildVaccineEncounterRecordId(id, line.id, each)),
    );
    const ownPrefix = buildVaccineEncounterRecordId(id, '', '').slice(0, -1);
    const recorded = (await vaccineRecords.listByEncounter(id)).map((record) => record.id);
    // One entered by hand stays.
    const stale = recorded.filter((recordId) => recordId.startsWith(ownPrefix) && !given.includes(recordId));
    for (const recordId of stale) await this.mark(recordId, now);
    for (const record of (await vaccineRecords.getMany(given)).values())
      if (record.deletedAt && record.wentWithVisit) await this.mark(record.id, null);
    for (const line of lines) {
      await this.passVaccinations(visit, line);
      if (recorded.length > 0) await this.followInvoice(visit, line);
    }
    return stale;
  }

  /** Somebody typed or corrected a lot in its invoice, and knew of no horse yet that had been vaccinated of it. */
  private async followInvoice({ id, animalIds }: Encounter, line: EncounterItem): Promise<void> {
    const { products, vaccineRecords } = this.stores;
    const { batches = [] } = (await products.getById(line.catalogItemId)) ?? {};
    // What was used under the former number is missing there until the invoice is settled.
    const held = batches.filter(({ quantity }) => quantity >= 0);
    for (const allocation of normalizeBatchAllocations(line.inventoryBatchAllocations)) {
      const { batchNumber: before } = allocation;
      const now = findAllocationLot(held, allocation)?.batchNumber ?? before;
      if (now === before || !(await this.isUsedSince(line, before, now))) continue;
      const given = animalIds.map((animalId) => buildVaccineEncounterRecordId(id, line.id, animalId));
      for (const record of (await vaccineRecords.getMany(given)).values()) {
        const batchNumber = renameLot(record.batchNumber, before, now);
        if (batchNumber !== record.batchNumber)
          await this.records.vaccineRecords.carryOver(record.id, (stored) => ({ ...stored, batchNumber }));
      }
    }
  }

  /** Where a new box was first typed with the number of the one before it, earlier horses had that one. */
  private async isUsedSince(line: EncounterItem, before: string, now: string): Promise<boolean> {
    const moved = await this.stores.inventoryMovements.listByProductId(line.catalogItemId);
    const entries = moved.filter((each) => each.movementType === 'IN' && each.batchNumber === now);
    return moved.some(
      (use) =>
        use.sourceItemId === line.id &&
        use.batchNumber === before &&
        entries.some(({ occurredAt }) => occurredAt <= use.occurredAt),
    );
  }

  /** A corrected quantity corrects the doses and lots that came of it; what was typed into the history stays. */
  async followLine(visit: Encounter, before: EncounterItem, after: EncounterItem): Promise<void> {
    const product = (await this.stores.products.getById(after.catalogItemId)) ?? { batches: [] };
    const batchNumber = lotsOf(after, product);
    // Vaccinated without a network, a horse has the number that the invoice has corrected since.
    const earlierLots = [lotsOf(before, product), lotsOf(before, { batches: [] })];
    const isSameLot = earlierLots.every((lots) => lots === batchNumber);
    if (doseOf(before, visit) === doseOf(after, visit) && isSameLot) return;
    const idOf = (animalId: string) => buildVaccineEncounterRecordId(visit.id, after.id, animalId);
    const records = await this.stores.vaccineRecords.getMany(visit.animalIds.map(idOf));
    // A horse that got away was taken out of its history, and then its millilitre out of the line.
    const animalIds = visit.animalIds.filter((animalId) => !records.get(idOf(animalId))?.deletedAt);
    const earlier = [doseOf(before, visit), doseOf(before, { animalIds })];
    const doseMl = doseOf(after, { animalIds });
    for (const record of records.values()) {
      const followed = {
        ...(earlier.includes(record.doseMl) && { doseMl }),
        ...(batchNumber !== '' && earlierLots.includes(record.batchNumber) && { batchNumber }),
      };
      if (Object.keys(followed).length > 0)
        await this.records.vaccineRecords.carryOver(record.id, (stored) => ({ ...stored, ...followed }));
    }
  }

  private async listLines(visit: Encounter): Promise<EncounterItem[]> {
    if (visit.status === 'cancelled') return [];
    const lines = await this.stores.encounterItems.listByEncounter(visit.id);
    const pass = (line: EncounterItem) => passToReplacement(line, visit);
    for (const line of lines)
      if (pass(line) !== line) await this.records.encounterItems.carryOver(line.id, pass);
    return lines.map(pass);
  }

  /** Somebody vaccinated the animal that was chosen by mistake, or corrected that, without knowing of the mistake. */
  private async passVaccinations(visit: Encounter, line: EncounterItem): Promise<void> {
    const { id, animalIds, animalNames, replacedAnimals = {} } = visit;
    const { vaccineRecords } = this.stores;
    const idOf = (animalId: string) => buildVaccineEncounterRecordId(id, line.id, animalId);
    for (const [replacedId, animalId] of Object.entries(replacedAnimals)) {
      const mistaken = await vaccineRecords.getById(idOf(replacedId));
      const place = animalIds.indexOf(animalId);
      if (!mistaken?.wentWithVisit || place < 0 || !isTreatedBy(line)(animalId)) continue;
      const record = await vaccineRecords.getById(idOf(animalId));
      const passed = record
        ? followReplaced(record, mistaken)
        : passVaccination(mistaken, idOf(animalId), { id: animalId, name: animalNames[place] ?? '' });
      if (!record) await this.records.vaccineRecords.put(passed);
      else if (passed !== record) await this.records.vaccineRecords.carryOver(record.id, () => passed);
    }
  }

  private mark(id: string, deletedAt: string | null): Promise<void> {
    return this.records.vaccineRecords.carryOver(id, (record) => ({
      ...record,
      deletedAt,
      wentWithVisit: deletedAt !== null,
    }));
  }
}

/** A line with an animal of its own is for that one alone. */
function isTreatedBy({ animalId }: EncounterItem) {
  return (id: string) => !animalId || animalId === id;
}
