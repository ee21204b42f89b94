import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { stockUnitsPerSale } from '@/catalog/model/sale-units.ts';
import { roundMoney } from '@/lib/money.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { searchedBy } from '@/lib/search-text.ts';
import { roundTo } from '@/lib/values.ts';
import type { TaskDetails } from './stay-acts.ts';
import { findAmount, SAYS_PIECES } from './treatment-task.ts';

export const CATALOG_KIND_LABELS = { product: 'Produto', service: 'Serviço', exam: 'Exame' } as const;

/** What a treatment task can bill. */
export interface CatalogChoice {
  kind: keyof typeof CATALOG_KIND_LABELS;
  id: string;
  name: string;
  /** Of a medicine: "Flunixina" for Banamine. */
  ingredient?: string;
  /** In which it is counted; empty for services and exams. */
  unit: string;
  /** Of one such unit. */
  unitPrice: number;
  /** In which visits sell it too. */
  portions: readonly SaleUnit[];
}

interface CatalogLists {
  products: readonly Product[];
  services: readonly ServiceRecord[];
  exams: readonly Exam[];
}

const MAX_RESULTS = 8;

export function listCatalogChoices({ products, services, exams }: CatalogLists): CatalogChoice[] {
  const isActive = ({ status }: { status: string }) => status === 'ATIVO';
  return [
    ...products.filter(isActive).map((product) => ({
      kind: 'product' as const,
      id: product.id,
      name: product.name,
      ingredient: product.principioAtivo,
      unit: product.stockUnit,
      unitPrice: priceOfStockUnit(product),
      portions: listPortions(product),
    })),
    ...[
      { kind: 'service' as const, records: services },
      { kind: 'exam' as const, records: exams },
    ].flatMap(({ kind, records }) =>
      records
        .filter(isActive)
        .map(({ id, name, salePrice }) => ({ kind, id, name, unit: '', unitPrice: salePrice, portions: [] })),
    ),
  ];
}

/** "UN" may stand for the bottle: "2 un" of insulin are no two of them. */
export function listPortions({ saleUnits }: Pick<Product, 'saleUnits'>): SaleUnit[] {
  return saleUnits.filter(({ conversionFactorToBase }) => conversionFactorToBase !== 1);
}

const findsChoice = searchedBy(({ name }: CatalogChoice) => [name]);

export function findCatalogChoices(choices: readonly CatalogChoice[], search: string): CatalogChoice[] {
  return search.trim() === '' ? [] : choices.filter(findsChoice(search)).slice(0, MAX_RESULTS);
}

type Order = Pick<TaskDetails, 'doseText' | 'quantity' | 'unit'>;

const isPiece = ({ saleUnit, conversionFactorToBase }: SaleUnit) =>
  conversionFactorToBase > 1 && !['ML', 'L'].includes(saleUnit);

/** How much of an item a dose takes, where it says so: "0,5 mL" of a bottle that holds 50 are 0,01. */
export function measureDose(
  { doseText = '', unit = '' }: Pick<Order, 'doseText' | 'unit'>,
  portions: readonly SaleUnit[] = [],
): { said: string; taken: number; amount: number; portion: SaleUnit | undefined } | undefined {
  const piece = SAYS_PIECES.test(doseText) ? portions.find(isPiece) : undefined;
  for (const portion of piece ? [piece] : [undefined, ...portions]) {
    const { saleUnit, conversionFactorToBase } = portion ?? { saleUnit: unit, conversionFactorToBase: 1 };
    const amount = findAmount(piece ? doseText.replace(SAYS_PIECES, `$1${saleUnit}`) : doseText, saleUnit);
    if (amount === undefined) continue;
    const taken = roundTo(amount * stockUnitsPerSale(conversionFactorToBase), 4);
    const inStock = saleUnit === unit ? '' : `, que são ${formatNumberInput(taken)} ${unit}`;
    return { said: `${formatNumberInput(amount)} ${saleUnit}${inStock}`, taken, amount, portion };
  }
  return undefined;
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
export function findOtherDose(task: Order, item?: CatalogChoice): string | undefined {
  const { doseText = '', quantity = 1, unit = '' } = task;
  const dose = measureDose(task, item?.portions);
  const isOther = dose ? dose.taken !== quantity : isUnlikely(task, item);
  // With its unit: told of "25 mL" alone, people type 25, and that many bottles are billed.
  const amount = `${formatNumberInput(quantity)} ${unit}`;
  return isOther
    ? `Atenção: a dose diz ${dose?.said ?? doseText.trim()}, a quantidade ${amount}.`
    : undefined;
}

/**
 * "2 unidades" are two bags, or what is drawn up of heparin: somebody has to say. By "2 L/h" a bag is given as a whole.
 */
const MEASURE =
  /(?:\d\s*(?:[mµ]?g|mcg|ui|ml|cc|l|litros?|gotas?)|(?:[2-9]|\d\d)\s*un(?:d|id(?:ade)?s?)?)(?!\p{L}|(?:\s*\/\s*kg)?\s*\/\s*(?:min|h))/iu;
/** Also "1 comprimido", where the catalog calls them "UN", but no "12/12h", "3x ao dia" or "2 a 3 dias". */
const COUNTED =
  /\d\s*(?!(?:x|h|hs|hrs?|horas?|dias?|vez(?:es)?|min|aplica\p{L}*|gotas?\s*\/\s*min|[aà]s?|e|ou|[ªº])(?!\p{L}))\p{L}/iu;

/**
 * By "1,1 mg/kg" a horse gets more than a millilitre, and less than a bottle of which another amount is drawn up: ten, typed
 * for its millilitres, are ten bottles.
 */
function isUnlikely(
  { doseText = '', quantity = 1, unit = '' }: Order,
  { name, portions }: Partial<CatalogChoice> = {},
) {
  const isDivided = (portions ?? []).some(({ conversionFactorToBase }) => conversionFactorToBase > 1);
  const isMeasured = ['ML', 'L', 'UI'].includes(unit.toUpperCase());
  if (!(isDivided || isMeasured ? COUNTED : MEASURE).test(doseText)) return false;
  const [held, drawnUp] = [name, doseText].map((text) => findAmount(text, 'ML'));
  if (quantity !== 1) {
    // One bottle less would do, too.
    if (!isDivided) return held !== undefined && drawnUp !== undefined && (quantity - 1) * held >= drawnUp;
    return quantity > 1 && Number.isInteger(quantity) && !['AMP', 'BOLSA'].includes(unit);
  }
  if (isDivided || isMeasured) return true;
  // What is left in an ampoule is thrown away.
  return unit !== 'AMP' && held !== undefined && held !== drawnUp;
}

/** As visits charge it. `salePrice` may be that of another unit: a bottle of detomidine cost as much as a millilitre. */
function priceOfStockUnit({ salePrice, saleUnits }: Pick<Product, 'salePrice' | 'saleUnits'>): number {
  const sold = saleUnits.find(({ isDefault }) => isDefault);
  if (!sold) return salePrice;
  const whole = [sold, ...saleUnits].find(
    ({ active, conversionFactorToBase }) => active && conversionFactorToBase === 1,
  );
  return whole?.price ?? roundMoney(sold.price / stockUnitsPerSale(sold.conversionFactorToBase));
}
