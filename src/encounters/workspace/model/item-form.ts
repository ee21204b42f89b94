import { countIn, readDose } from '@/clinical/model/dose-text.ts';
import {
  describeSoldForm,
  ENCOUNTER_ITEM_SCHEMA_VERSION,
  type EncounterItem,
} from '@/encounters/domain/model/item.ts';
import { lineTotal } from '@/encounters/domain/model/visit-totals.ts';
import { createId } from '@/lib/ids.ts';
import { formatNumberInput, formatPriceInput, isNumberText, parseFormNumber } from '@/lib/money-input.ts';
import { presentFields } from '@/lib/stored-values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import type { CatalogOption } from './catalog-options.ts';

/** What is typed about a billed line, beside what it is. */
export interface ItemForm {
  quantity: string;
  unitPrice: string;
  discountAmount: string;
  notes: string;
  /** Empty for the whole visit. */
  animalId: string;
}

type ItemNumber = 'quantity' | 'unitPrice' | 'discountAmount';

export function createItemForm(option?: CatalogOption): ItemForm {
  const unitPrice = formatPriceInput(option?.salePrice ?? 0);
  return { quantity: '1', unitPrice, discountAmount: '0', notes: '', animalId: '' };
}

/**
 * The form once another item is chosen. What was typed for the one before goes: a syringe would be billed with the
 * discount of a vaccine. Ten stay ten where both are counted alike.
 */
export function chooseItem(
  form: ItemForm,
  chosen: CatalogOption,
  before: CatalogOption | null,
): Partial<ItemForm> {
  const { quantity, ...others } = createItemForm(chosen);
  if (chosen.id === before?.id) {
    // Its price may have changed since, and stands beside it in the list.
    const isPriceTyped = form.unitPrice !== createItemForm(before).unitPrice;
    return isPriceTyped ? {} : { unitPrice: others.unitPrice };
  }
  const isCountedAlike = before?.saleUnit?.saleUnit === chosen.saleUnit?.saleUnit;
  return { ...others, animalId: form.animalId, ...(!isCountedAlike && { quantity }) };
}

export function itemToForm(item: EncounterItem): ItemForm {
  return {
    quantity: formatNumberInput(item.quantity),
    unitPrice: formatPriceInput(item.unitPrice),
    discountAmount: formatPriceInput(item.discountAmount),
    notes: item.notes,
    animalId: item.animalId ?? '',
  };
}

export function validateItemForm(form: ItemForm, saleUnit?: string): Partial<Record<ItemNumber, string>> {
  const { quantity, unitPrice, discountAmount } = form;
  return presentFields({
    quantity: !isNumber(quantity)
      ? 'Informe a quantidade.'
      : readNumber(quantity) <= 0
        ? 'Informe uma quantidade maior que zero.'
        : saleUnit && isOtherUnit(quantity, saleUnit)
          ? `Cobrado por ${saleUnit}: informe quantos.`
          : undefined,
    unitPrice: !isNumber(unitPrice)
      ? 'Informe o valor unitário.'
      : readNumber(unitPrice) < 0
        ? 'Informe um valor unitário igual ou maior que zero.'
        : undefined,
    discountAmount:
      // "10%" would take off R$ 10.
      discountAmount.trim() !== '' && (!isNumber(discountAmount) || discountAmount.includes('%'))
        ? 'Informe um desconto válido.'
        : readNumber(discountAmount) < 0
          ? 'Informe um desconto igual ou maior que zero.'
          : undefined,
  });
}

/**
 * "10 ml" of what is sold by the bottle would be ten bottles. What the clinic calls by a word of its own, as a "GALAO", or
 * only "UN", may well be the bottle or the box that is typed.
 */
function isOtherUnit(quantity: string, saleUnit: string): boolean {
  const read = (doseText: string) => readDose({ doseText, title: '' }).amounts;
  const [{ unit } = { unit: 'UN' }] = read(`1 ${saleUnit}`);
  return read(quantity).some(
    (said) => countIn(said, unit) !== said.amount && !(unit === 'UN' && said.unit === 'CX'),
  );
}

/** What the line comes to while it is typed. */
export function itemFormTotal(form: ItemForm): number {
  const [quantity, unitPrice, discountAmount] = [form.quantity, form.unitPrice, form.discountAmount].map(
    (typed) => Math.max(0, readNumber(typed)),
  );
  return lineTotal({
    quantity: quantity ?? 0,
    unitPrice: unitPrice ?? 0,
    discountAmount: discountAmount ?? 0,
  });
}

/** A new line of the visit. */
export function buildEncounterItem(
  option: CatalogOption,
  form: ItemForm,
  encounterId: string,
): EncounterItem {
  const { type, catalogItemId, name, code, saleUnit, referenceCost } = option;
  const now = new Date().toISOString();
  const amounts = {
    quantity: readNumber(form.quantity),
    unitPrice: readNumber(form.unitPrice),
    discountAmount: readNumber(form.discountAmount),
  };
  return {
    id: createId('enc_item'),
    schemaVersion: ENCOUNTER_ITEM_SCHEMA_VERSION,
    encounterId,
    ...presentFields({ animalId: form.animalId || undefined, referenceCost }),
    type,
    catalogItemId,
    catalogItemName: name,
    catalogItemCode: code,
    ...(saleUnit && describeSoldForm(saleUnit)),
    ...amounts,
    totalPrice: lineTotal(amounts),
    notes: form.notes,
    inventoryReservedQuantity: 0,
    inventoryConsumedQuantity: 0,
    createdAt: now,
    updatedAt: now,
  };
}

/** The line as it now stands with what was typed into it; what nobody touched keeps its exact number. */
export function applyItemForm(item: EncounterItem, changes: Partial<ItemForm>): EncounterItem {
  const { quantity, unitPrice } = changes;
  const changed = {
    ...item,
    ...(quantity !== undefined && { quantity: readNumber(quantity) }),
    ...(unitPrice !== undefined && { unitPrice: readNumber(unitPrice) }),
  };
  return {
    ...changed,
    totalPrice: lineTotal(changed),
    ...(changed.unitPrice !== item.unitPrice && { manuallyEditedPrice: true }),
    updatedAt: new Date().toISOString(),
  };
}

/** The line that has the same thing for the same animal already. */
export function findDuplicateItem(
  items: readonly EncounterItem[],
  added: EncounterItem,
): EncounterItem | undefined {
  return items.find(
    (item) =>
      item.type === added.type &&
      item.catalogItemId === added.catalogItemId &&
      (item.saleUnitId ?? '') === (added.saleUnitId ?? '') &&
      (item.animalId ?? '') === (added.animalId ?? ''),
  );
}

/**
 * Whom a line is for, where that isn't clear: of two horses' vaccines, the wrong one's would be taken off the bill, and
 * out of its history.
 */
export function nameLineAnimal(
  { animalId }: Pick<EncounterItem, 'animalId'>,
  visitAnimalIds: readonly string[],
  animals: readonly Animal[] = [],
): string | undefined {
  const isOnlyAnimal = visitAnimalIds.length === 1 && visitAnimalIds[0] === animalId;
  return isOnlyAnimal ? undefined : animals.find(({ id }) => id === animalId)?.name;
}

/** Whether one line can stand for both: it has one price and one note. */
export function canMergeItems(existing: EncounterItem, added: EncounterItem): boolean {
  const note = added.notes.trim();
  return existing.unitPrice === added.unitPrice && (note === '' || note === existing.notes.trim());
}

function readNumber(typed: string): number {
  return parseFormNumber(typed, 0);
}

function isNumber(typed: string): boolean {
  return /\d/.test(typed) && isNumberText(typed, { mayBeNegative: true });
}
