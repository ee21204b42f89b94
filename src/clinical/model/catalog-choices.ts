import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { stockUnitsPerSale } from '@/catalog/model/sale-units.ts';
import { roundMoney } from '@/lib/money.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { searchedBy } from '@/lib/search-text.ts';
import { roundTo } from '@/lib/values.ts';
import type { TaskDetails } from './stay-acts.ts';
import { findAmount } from './treatment-task.ts';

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
  /** In which visits sell it too, and how much of `unit` one of them is. */
  portions: readonly { unit: string; quantity: number }[];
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
      portions: product.saleUnits
        // "UN" may stand for the bottle: "2 un" of insulin are no two of them.
        .filter(({ conversionFactorToBase }) => conversionFactorToBase !== 1)
        .map(({ saleUnit, conversionFactorToBase }) => ({
          unit: saleUnit,
          quantity: stockUnitsPerSale(conversionFactorToBase),
        })),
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

const findsChoice = searchedBy(({ name }: CatalogChoice) => [name]);

export function findCatalogChoices(choices: readonly CatalogChoice[], search: string): CatalogChoice[] {
  return search.trim() === '' ? [] : choices.filter(findsChoice(search)).slice(0, MAX_RESULTS);
}

/** How much of an item a dose takes, where it says so: "0,5 mL" of a bottle that holds 50 are 0,01. */
export function measureDose(
  { doseText, unit = '' }: Pick<TaskDetails, 'doseText' | 'unit'>,
  portions: CatalogChoice['portions'] = [],
): { said: string; taken: number } | undefined {
  for (const portion of [{ unit, quantity: 1 }, ...portions]) {
    const amount = findAmount(doseText, portion.unit);
    if (amount === undefined) continue;
    const taken = roundTo(amount * portion.quantity, 4);
    const inStock = portion.unit === unit ? '' : `, que são ${formatNumberInput(taken)} ${unit}`;
    return { said: `${formatNumberInput(amount)} ${portion.unit}${inStock}`, taken };
  }
  return undefined;
}

/** Says so where a dose takes another quantity of the item than was typed. */
export function findOtherDose(
  task: Pick<TaskDetails, 'doseText' | 'quantity' | 'unit'>,
  portions?: CatalogChoice['portions'],
): string | undefined {
  const dose = measureDose(task, portions);
  return dose && dose.taken !== (task.quantity ?? 1) ? `Atenção: a dose diz ${dose.said}` : undefined;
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
