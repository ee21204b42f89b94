import type { SaleUnit } from '@/catalog/model/product-record.ts';
import { stockUnitsPerSale } from '@/catalog/model/sale-units.ts';
import { formatNumberInput, parseFormNumber } from '@/lib/money-input.ts';
import { roundTo } from '@/lib/values.ts';
import type { CatalogChoice } from './catalog-choices.ts';
import { type Amount, countIn, isDrawnUp, isOtherCount, readDose } from './dose-text.ts';
import type { TaskDetails } from './stay-acts.ts';

type Order = Pick<TaskDetails, 'title' | 'doseText' | 'quantity' | 'unit'>;
type TypedOrder = Order & Pick<TaskDetails, 'type'>;

/** How much of an item a dose takes, where it plainly says so: "0,5 mL" of a bottle that holds 50 are 0,01. */
export function measureDose(dose: Omit<Order, 'quantity'>, portions: readonly SaleUnit[] = []) {
  const { unit = '' } = dose;
  const { amounts, isPlain } = readDose(dose);
  const [first, ...others] = amounts.flatMap((said) => measureAmount(said, unit, portions));
  if (!isPlain || !first || others.some(({ taken }) => taken !== first.taken)) return undefined;
  // "2 unidades" may be two bottles, or what is drawn up of heparin: somebody has to say.
  const isVague = !first.portion && !isDrawnUp(unit) && amounts.some((said) => said.unit === 'UN');
  return isVague && first.taken !== 1 ? undefined : first;
}

/** In each unit of the item that an amount may mean: "1 ampola" is one of a box, or one that the clinic counts as "UN". */
function measureAmount(said: Amount, unit: string, portions: readonly SaleUnit[]) {
  // "2 un" of insulin are no two bottles, although the shelf may count these as "UN".
  const piece = portions.find(
    ({ saleUnit, conversionFactorToBase }) => conversionFactorToBase > 1 && !['ML', 'L'].includes(saleUnit),
  );
  const named = portions.filter(({ saleUnit }) => saleUnit !== 'UN');
  const meant = said.unit === 'UN' ? [piece] : [undefined, ...named];
  return meant.flatMap((portion) => {
    const { saleUnit, conversionFactorToBase } = portion ?? { saleUnit: unit, conversionFactorToBase: 1 };
    const amount = countIn(said, saleUnit);
    if (amount === undefined) return [];
    const taken = roundTo(amount * stockUnitsPerSale(conversionFactorToBase), 4);
    const inStock = saleUnit === unit ? '' : `, que são ${formatNumberInput(taken)} ${unit}`;
    return [{ said: `${formatNumberInput(amount)} ${saleUnit}${inStock}`, taken, amount, portion }];
  });
}

/**
 * Of which portions visits would sell an order: of ten millilitres for a fifth of a bottle, also where "1,1 mg/kg" doesn't
 * say so and somebody typed the fifth.
 */
function findPortions(order: Order, portions: readonly SaleUnit[]) {
  const { quantity = 1 } = order;
  const dose = measureDose(order, portions);
  if (dose?.taken === quantity) return dose;
  const portion = portions.find(({ conversionFactorToBase }) => conversionFactorToBase > 1);
  if (!portion || Number.isInteger(quantity)) return undefined;
  // The share of one tablet of 28 can only be typed nearly.
  return { amount: roundTo(quantity / stockUnitsPerSale(portion.conversionFactorToBase), 2), portion };
}

/**
 * What its unit costs in this order. Ten millilitres cost ten times what visits ask for one, which is more than their share
 * of the bottle; but never more than the bottles that they are taken from.
 */
export function priceOrder(order: Order, { portions, unitPrice }: CatalogChoice): number {
  const { quantity = 1 } = order;
  const { amount = 0, portion } = findPortions(order, portions) ?? {};
  const price = amount * (portion?.price ?? 0);
  if (price <= 0 || quantity <= 0) return unitPrice;
  const whole = Math.ceil(quantity) * unitPrice;
  return roundTo((whole > 0 ? Math.min(price, whole) : price) / quantity, 6);
}

/**
 * As a visit's line: a fifth of a bottle, for the price of its ten millilitres, stood on the owner's bill with twice the price
 * of the bottle, and cost that much once somebody corrected the fifth to a whole one.
 */
export function countAsSold(
  order: Order & Pick<TaskDetails, 'unitPrice'>,
  portions: readonly SaleUnit[] = [],
): { quantity: number; unitPrice: number; saleUnit?: SaleUnit } {
  const { quantity = 1, unitPrice = 0 } = order;
  const { amount = 0, portion } = (!Number.isInteger(quantity) && findPortions(order, portions)) || {};
  if (!portion || amount <= 0) return { quantity, unitPrice };
  return {
    quantity: amount,
    unitPrice: roundTo((quantity * unitPrice) / amount, 6),
    saleUnit: portion,
  };
}

/** Says so where a dose takes another quantity of the item than stands beside it, or hardly takes that. */
export function findOtherDose(task: TypedOrder, item?: CatalogChoice): string | undefined {
  const { doseText = '', quantity = 1, unit = '' } = task;
  // A medicine that the catalog lacks, or a service, is billed by no dose.
  if (!unit) return undefined;
  const dose = measureDose(task, item?.portions);
  const isOther = dose ? dose.taken !== quantity : isUnlikely(task, item);
  // With its unit: told of "25 mL" alone, people type 25, and that many bottles are billed.
  const amount = `${formatNumberInput(quantity)} ${unit}`;
  return isOther
    ? `Atenção: a dose diz ${dose?.said ?? doseText.trim()}, a quantidade ${amount}.`
    : undefined;
}

/** Whether a quantity is probably wrong beside a dose that doesn't plainly say how much of the item it takes. */
function isUnlikely(task: TypedOrder, item?: CatalogChoice): boolean {
  const { type, quantity = 1, unit = '' } = task;
  const { amounts, hasNumbers } = readDose(task);
  if (!hasNumbers) return false;
  // By "1,1 mg/kg" a horse gets more than a millilitre.
  if (['ML', 'L', 'UI'].includes(unit.toUpperCase())) return quantity === 1;
  const portions = item?.portions ?? [];
  const measured = amounts.flatMap((said) => measureAmount(said, unit, portions));
  // "2 ampolas em 500 mL de soro" are two, whatever follows.
  if (measured.length > 0 && measured.every(({ taken }) => taken === quantity)) return false;
  // Half a bottle was typed for half a millilitre.
  if (measured.some(({ amount, taken }) => amount === quantity && taken !== quantity)) return true;
  // Also where visits sell it by the millilitre; of a medicine, an hour takes little of its bottle.
  if (type === 'fluid' && quantity === 1 && amounts.some((said) => isRate(said) || said.unit === 'ML/KG/DIA'))
    return false;
  // Ten bottles were typed for ten millilitres. Only bags and ampoules are used up by the dozen.
  if (portions.some(({ conversionFactorToBase }) => conversionFactorToBase > 1))
    return quantity === 1 || (quantity > 1 && !['AMP', 'BOLSA'].includes(unit));
  if (measured.length > 0) return quantity === 1;
  return (
    amounts.some((said) => isOtherCount(said, quantity, unit)) ||
    isOtherVolume(amounts, quantity, unit, item?.name) ||
    isOtherStrength(amounts, quantity, item?.name) ||
    isLeftAtOne(amounts, task, item?.name)
  );
}

const VOLUME = /([\d.,]+)\s*(ml|l)\b/i;

/**
 * Of what doesn't tell by its name how much it holds: ten millilitres are hardly a whole bottle, and "1 mg/kg" is one tablet
 * for few dogs. What is left in an ampoule is thrown away.
 */
function isLeftAtOne(
  amounts: readonly Amount[],
  { type, quantity = 1, unit }: TypedOrder,
  name = '',
): boolean {
  if (quantity !== 1 || type === 'fluid' || unit === 'AMP' || VOLUME.test(name)) return false;
  return amounts.some(
    (said) => said.unit.includes('KG') || (unit === 'FR' && countIn(said, 'ML') !== undefined),
  );
}

/** Of a bottle that is only sold whole, and whose name tells what it holds. */
function isOtherVolume(amounts: readonly Amount[], quantity: number, unit: string, name = ''): boolean {
  const [, size = '', measure = ''] = VOLUME.exec(name) ?? [];
  if (!size || amounts.some((said) => countIn(said, 'UN') === quantity)) return false;
  const held = parseFormNumber(size, 0) * (measure.toUpperCase() === 'L' ? 1000 : 1);
  const [drawnUp] = amounts.map((said) => countIn(said, 'ML')).filter((amount) => amount !== undefined);
  // One bottle less would do, too.
  if (quantity !== 1) return drawnUp !== undefined && (quantity - 1) * held >= drawnUp;
  // What is left in an ampoule is thrown away, but three millilitres take two of them.
  const isUsedUp = unit === 'AMP' || /\bamp(ola)?s?\b/i.test(name) || amounts.some(isRate);
  return isUsedUp ? drawnUp !== undefined && drawnUp > held : drawnUp !== held;
}

/** In milligrams; "50 mg/mL" tells of no piece. */
const STRENGTH = /([\d.,]+)\s*(mcg|mg|g)\b(?!\s*\/)/gi;
const MILLIGRAMS = new Map([
  ['MCG', 0.001],
  ['MG', 1],
  ['G', 1000],
]);

/** Of tablets or vials whose name tells their strength: "40 mg" are two of 20 mg. A part of one is thrown away or kept. */
function isOtherStrength(amounts: readonly Amount[], quantity: number, name = ''): boolean {
  const weigh = (amount: number, unit: string) => amount * (MILLIGRAMS.get(unit.toUpperCase()) ?? 0);
  // Of "Sulfa 400 mg + Trimetoprima 80 mg" people say 480 mg.
  const held = [...name.matchAll(STRENGTH)]
    .map(([, size = '', unit = '']) => weigh(parseFormNumber(size, 0), unit))
    .reduce((sum, strength) => sum + strength, 0);
  const given = Math.max(0, ...amounts.map(({ amount, unit }) => weigh(amount, unit)));
  return held > 0 && given > 0 && (given > quantity * held || given <= (quantity - 1) * held);
}

/** A bag that runs by the hour is used up. */
function isRate({ unit }: Amount): boolean {
  return /\/(H|MIN)/.test(unit);
}
