import type { Product } from '@/catalog/model/product-record.ts';
import {
  buildVaccineEncounterRecordId,
  buildVaccineRecordFromEncounterItem,
  doseOf,
  isVaccineProduct,
  vaccineNameOf,
} from '@/clinical/model/vaccine.ts';
import { passVaccination, type VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { findReplacement } from '@/encounters/domain/model/replaced-animal.ts';
import type { Colleague } from '@/identity/model/veterinarian.ts';
import { localDateOf } from '@/lib/dates.ts';
import type { Animal } from '@/patients/model/animal.ts';

/** What decides who is vaccinated by a visit, as it is stored. */
export interface VaccinatingVisit {
  encounter: Encounter;
  items: readonly EncounterItem[];
  /** As it was before it was edited. */
  stored: Pick<Encounter, 'encounterDate' | 'animalIds'>;
  /** As whom its vaccinations were signed then. */
  storedVeterinarian: string;
  /** Those of the visit. */
  animals: readonly Animal[];
  /** Those of the lines, also if they are no longer sold. */
  products: readonly Product[];
  /** What earlier saves of the visit left in the animals' histories. */
  records: readonly VaccineRecord[];
}

/** One vaccine for one animal: a line of the question for the next date. */
export interface Vaccination {
  recordId: string;
  item: EncounterItem;
  animal: Animal;
  product: Product;
  original: VaccineRecord | null;
  /** Calendar dates. */
  appliedAt: string;
  nextBoosterAt: string;
}

export function listVaccinations(visit: VaccinatingVisit): Vaccination[] {
  const { encounter, stored, storedVeterinarian, items, animals, products, records } = visit;
  // A day, a dose or a name that somebody corrected in the animal's history stays.
  const isDatedByVisit = ({ appliedAt }: VaccineRecord) =>
    encounter.encounterDate !== '' && localDateOf(appliedAt) === localDateOf(stored.encounterDate);
  const withoutVisit = (record: VaccineRecord, item: EncounterItem): VaccineRecord => ({
    ...record,
    appliedAt: isDatedByVisit(record) ? '' : record.appliedAt,
    // A third horse gets its share of the line, and leaves the two others less.
    doseMl: record.doseMl === doseOf(item, stored) ? null : record.doseMl,
    // Begun at the desk, a visit gets its veterinarian only later.
    responsibleName: record.responsibleName === storedVeterinarian ? '' : record.responsibleName,
  });
  const replacement = findReplacement(stored, encounter);
  const findRecord = (item: EncounterItem, animalId: string) =>
    records.find(({ id }) => id === buildVaccineEncounterRecordId(encounter.id, item.id, animalId));
  // Nobody is vaccinated by an offer.
  if (encounter.status === 'quote') return [];
  return items.flatMap((item) => {
    const product = products.find(({ id }) => id === item.catalogItemId);
    if (item.type !== 'product' || !product || !isVaccineProduct(product)) return [];
    return listTreated(item, encounter).flatMap((animalId) => {
      const animal = animals.find(({ id }) => id === animalId);
      if (!animal) return [];
      const recordId = buildVaccineEncounterRecordId(encounter.id, item.id, animalId);
      const mistaken =
        animalId === replacement?.animalId ? findRecord(item, replacement.replacedId) : undefined;
      const record = findRecord(item, animalId) ?? (mistaken && passVaccination(mistaken, recordId, animal));
      const original = record ? withoutVisit(record, item) : null;
      const appliedAt = localDateOf(original?.appliedAt || encounter.encounterDate);
      const nextBoosterAt = localDateOf(record?.nextBoosterAt ?? '');
      return [{ recordId, item, animal, product, original, appliedAt, nextBoosterAt }];
    });
  });
}

/** Why the next dates can't be stored as they are. */
export function findBoosterError(vaccinations: readonly Vaccination[]): string | undefined {
  for (const vaccination of vaccinations) {
    const { animal, appliedAt, nextBoosterAt } = vaccination;
    const which = `${animal.name} para ${vaccineNameOf(vaccination)}`;
    if (!nextBoosterAt) return `Informe a próxima vacinação de ${which}.`;
    if (nextBoosterAt <= appliedAt) {
      return `A próxima vacinação de ${which} não pode ser anterior à aplicação, nem do mesmo dia.`;
    }
  }
  return undefined;
}

export function toVaccineRecord(
  vaccination: Vaccination,
  encounter: Encounter,
  currentUser: Colleague | null,
): VaccineRecord {
  return buildVaccineRecordFromEncounterItem({ ...vaccination, encounter, currentUser });
}

/** A line without an animal of its own is for all of the visit. */
function listTreated({ animalId }: EncounterItem, { animalIds }: Encounter): string[] {
  return animalId ? animalIds.filter((id) => id === animalId) : animalIds;
}
