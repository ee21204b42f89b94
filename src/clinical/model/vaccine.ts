import { isMakersLotNumber } from '@/catalog/model/batches.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity } from '@/catalog/model/quantity.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { normalizeBatchAllocations } from '@/encounters/domain/model/item-stock-state.ts';
import { findAllocationLot } from '@/encounters/domain/model/stock-lots.ts';
import { type Colleague, veterinarianName } from '@/identity/model/veterinarian.ts';
import { isCalendarDate, localDateOf, localNoonIso, todayLocalDate } from '@/lib/dates.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { VACCINE_RECORD_SCHEMA_VERSION, type VaccineRecord } from './vaccine-record.ts';
import { findYearAhead } from './year-ahead.ts';

export const VACCINE_ROUTES = [
  'IM — Intramuscular',
  'SC — Subcutânea',
  'IV — Intravenosa',
  'IN — Intranasal',
  'Oral',
  'Outra',
] as const;

export const SUGGESTED_VACCINE_NAMES = [
  'Influenza Equina',
  'Encefalomielite (EEE/WEE/VEE)',
  'Tétano',
  'Herpesvírus Equino (EHV-1/EHV-4)',
  'Raiva',
  'West Nile',
  'Garrotilho (Streptococcus equi)',
  'Rotavírus',
  'Botulismo',
] as const;

/** The record as typed; the two dates are calendar dates. */
export type VaccineForm = ReturnType<typeof createEmptyVaccineForm>;
export type VaccineFormErrors = Partial<Record<keyof VaccineForm, string>>;

export function createEmptyVaccineForm() {
  return {
    id: '',
    animalId: '',
    animalName: '',
    encounterId: '',
    vaccineName: '',
    manufacturer: '',
    batchNumber: '',
    doseMl: '',
    route: '',
    appliedAt: todayLocalDate(),
    nextBoosterAt: '',
    responsibleName: '',
    notes: '',
  };
}

export function vaccineFormFromRecord(record: VaccineRecord): VaccineForm {
  return {
    id: record.id,
    animalId: record.animalId,
    animalName: record.animalName,
    encounterId: record.encounterId ?? '',
    vaccineName: record.vaccineName,
    manufacturer: record.manufacturer,
    batchNumber: record.batchNumber,
    doseMl: record.doseMl === null ? '' : formatNumberInput(record.doseMl),
    route: record.route,
    appliedAt: dayOf(record.appliedAt),
    nextBoosterAt: dayOf(record.nextBoosterAt ?? ''),
    responsibleName: record.responsibleName,
    notes: record.notes,
  };
}

export function validateVaccineForm(form: VaccineForm): VaccineFormErrors {
  const yearAhead = findYearAhead(form.appliedAt);
  return {
    ...(!form.animalId && { animalId: 'Selecione o animal.' }),
    ...(!form.vaccineName.trim() && { vaccineName: 'Informe o nome da vacina.' }),
    ...(!form.appliedAt && { appliedAt: 'Informe a data de aplicação.' }),
    ...(yearAhead && { appliedAt: yearAhead }),
    // Of a yearly booster typed with this year's number, or last year's in January, it would be certified as overdue.
    ...(form.nextBoosterAt &&
      form.nextBoosterAt <= form.appliedAt && {
        nextBoosterAt: 'O próximo reforço não pode ser anterior à aplicação, nem do mesmo dia.',
      }),
  };
}

export function buildVaccineRecord(
  form: VaccineForm,
  original: VaccineRecord | null,
  id: string,
  currentUser: Colleague | null,
): VaccineRecord {
  const now = new Date().toISOString();
  return {
    id,
    schemaVersion: VACCINE_RECORD_SCHEMA_VERSION,
    animalId: form.animalId,
    animalName: form.animalName,
    encounterId: form.encounterId || null,
    vaccineName: form.vaccineName.trim(),
    manufacturer: form.manufacturer.trim(),
    batchNumber: form.batchNumber.trim(),
    doseMl: Number.parseFloat(form.doseMl.replace(',', '.')) || null, // "3 mL" is 3
    route: form.route.trim(),
    appliedAt: noonOf(form.appliedAt) ?? (form.appliedAt || now),
    nextBoosterAt: noonOf(form.nextBoosterAt) ?? (form.nextBoosterAt || null),
    responsibleUserId: currentUser?.id || original?.responsibleUserId || 'system.local',
    // The form proposes who is signed in. Left open, it is another clinic's, copied from an old card.
    responsibleName: form.responsibleName.trim(),
    notes: form.notes.trim(),
    createdAt: original?.createdAt || now,
    updatedAt: now,
  };
}

export function isVaccineProduct(
  product: Pick<Product, 'formaFarmaceutica' | 'category'> | null | undefined,
): boolean {
  // Every clinic begins with both categories.
  const isOfCategory = ['vacina', 'vacinas'].includes(foldSearchText(product?.category));
  return product?.formaFarmaceutica === 'vacina' || isOfCategory;
}

const GIVEN_IN_VISIT = 'vaccine_encounter_';

/** The same for the same vaccine, animal and encounter, so that saving the encounter again finds the record. */
export function buildVaccineEncounterRecordId(encounterId: string, itemId: string, animalId: string): string {
  return `${GIVEN_IN_VISIT}${encounterId}_${itemId}_${animalId}`;
}

export function isGivenInVisit(recordId: string): boolean {
  return recordId.startsWith(GIVEN_IN_VISIT);
}

export interface EncounterVaccination {
  encounter: Pick<Encounter, 'id' | 'encounterDate' | 'animalIds'>;
  item: Pick<EncounterItem, 'id' | 'catalogItemName' | 'notes' | 'inventoryBatchAllocations'> & DosedLine;
  animal: Pick<Animal, 'id' | 'name'>;
  product: Pick<Product, 'name' | 'manufacturer' | 'viaAdministracao' | 'batches'>;
  /** A calendar date, or empty. */
  nextBoosterAt: string;
  /** The record that an earlier save of the encounter left; what it says about the application stays. */
  original: VaccineRecord | null;
  currentUser: Colleague | null;
}

export function buildVaccineRecordFromEncounterItem(vaccination: EncounterVaccination): VaccineRecord {
  const { encounter, item, animal, product, original, currentUser } = vaccination;
  const now = new Date().toISOString();
  // Somebody put right in the history which horse it was: the next save of the visit must not undo that.
  const isOfAnother = original !== null && original.animalId !== '' && original.animalId !== animal.id;
  return {
    id: original?.id || buildVaccineEncounterRecordId(encounter.id, item.id, animal.id),
    schemaVersion: VACCINE_RECORD_SCHEMA_VERSION,
    animalId: isOfAnother ? original.animalId : animal.id,
    animalName: isOfAnother ? original.animalName : animal.name,
    encounterId: encounter.id,
    vaccineName: vaccineNameOf(vaccination),
    manufacturer: original?.manufacturer || product.manufacturer.trim(),
    // Left open, it isn't that of the last box either once the new one is in stock.
    batchNumber: original?.batchNumber ?? appliedLot(item, product),
    doseMl: original?.doseMl ?? doseOf(item, encounter),
    route: original?.route || product.viaAdministracao.trim(),
    appliedAt: original?.appliedAt || (noonOf(encounter.encounterDate) ?? now),
    nextBoosterAt: noonOf(vaccination.nextBoosterAt),
    responsibleUserId: currentUser?.id || original?.responsibleUserId || 'system.local',
    responsibleName: original?.responsibleName || veterinarianName(currentUser),
    notes: original?.notes || item.notes.trim(),
    ...(original?.replaced && { replaced: original.replaced }),
    createdAt: original?.createdAt || now,
    updatedAt: now,
  };
}

/**
 * What a sale form may be called without naming the vaccine: "Frasco multidose com 10 mL", "Reforço anual", or, where
 * home visits have a price of their own, "Dose em domicílio".
 */
const SALE_FORM_WORDS = new Set(
  (
    'vacina vacinas dose doses monodose unidose multidose frasco frascos ampola ampolas seringa seringas caixa caixas ' +
    'unidade unidades ml un fr cx aplicacao reforco anual unica avulsa individual primeira segunda terceira ' +
    'domicilio domiciliar clinica filhote filhotes adulto adultos com c de em na no a para ' +
    'aplicada aplicado campanha particular preco promocao'
  ).split(' '),
);

/**
 * A line bears the name of its sale form. By the name "Dose" every vaccine was the same one: a dose against rabies
 * counted as the booster against influenza.
 */
export function vaccineNameOf({
  item,
  product,
  original,
}: Pick<EncounterVaccination, 'item' | 'product' | 'original'>): string {
  const sold = item.catalogItemName.trim();
  const words = foldSearchText(sold).match(/[a-z]+/g) ?? [];
  const isNamed = words.some((word) => !SALE_FORM_WORDS.has(word));
  return original?.vaccineName || (isNamed ? sold : product.name.trim());
}

type DosedLine = Pick<EncounterItem, 'animalId' | 'quantity' | 'saleUnit'>;

/**
 * What each animal got of a line. Only millilitres tell: of three vials for three horses, each would be certified with
 * 3 mL. Early lines don't name their unit; they counted millilitres.
 */
export function doseOf(
  { animalId, quantity, saleUnit }: DosedLine,
  { animalIds }: Pick<Encounter, 'animalIds'>,
): number | null {
  if (saleUnit && saleUnit.trim().toLowerCase() !== 'ml') return null;
  const dose = roundQuantity(quantity / (animalId ? 1 : Math.max(animalIds.length, 1)));
  return dose > 0 ? dose : null;
}

/**
 * The lot that the certificate names. Stock leaves by expiry, so the newest lot is only a guess for an item that has
 * taken nothing from stock yet.
 */
function appliedLot(item: EncounterVaccination['item'], product: Pick<Product, 'batches'>): string {
  const isTaken = normalizeBatchAllocations(item.inventoryBatchAllocations).length > 0;
  return isTaken ? lotsOf(item, product) : (listMakersLots(product.batches).at(-1) ?? '');
}

/**
 * Of a line that emptied one box and opened the next, nobody wrote down which horse got which: both are named. A line goes
 * on naming the number that a lot had then, also once the invoice was corrected.
 */
export function lotsOf(
  { inventoryBatchAllocations }: Pick<EncounterItem, 'inventoryBatchAllocations'>,
  { batches }: Pick<Product, 'batches'>,
): string {
  const lots = normalizeBatchAllocations(inventoryBatchAllocations).flatMap(({ batchNumber, quantity }) => {
    const lot = findAllocationLot(batches, { batchNumber, quantity });
    // Used before its invoice was entered, a new box is missing in the last one, which was empty.
    return lot && -lot.quantity >= quantity ? [] : (lot ?? { batchNumber });
  });
  return [...new Set(listMakersLots(lots))].join(', ');
}

/** A vaccination names no lot that nobody knew; what was typed into the history stays. */
export function renameLot(named: string, before: string, now: string): string {
  if (named === '') return isMakersLotNumber(before) ? '' : now;
  const lots = named.split(', ').map((lot) => (lot === before ? now : lot));
  // Two boxes may turn out to be of one lot.
  return [...new Set(lots)].join(', ');
}

function listMakersLots(parts: readonly { batchNumber: string }[]): string[] {
  return parts.map(({ batchNumber }) => batchNumber).filter(isMakersLotNumber);
}

/** The form gives back what is no date as it was imported: a save must not date "março de 2019" today. */
function dayOf(stored: string): string {
  const day = localDateOf(stored);
  return isCalendarDate(day) ? day : stored;
}

function noonOf(date: string): string | null {
  const calendarDate = localDateOf(date);
  return isCalendarDate(calendarDate) ? localNoonIso(calendarDate) : null;
}
