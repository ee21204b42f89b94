import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { stockUnitsPerSale } from '@/catalog/model/sale-units.ts';
import { roundMoney } from '@/lib/money.ts';
import { searchedBy } from '@/lib/search-text.ts';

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

/** As visits charge it. `salePrice` may be that of another unit: a bottle of detomidine cost as much as a millilitre. */
function priceOfStockUnit({ salePrice, saleUnits }: Pick<Product, 'salePrice' | 'saleUnits'>): number {
  const sold = saleUnits.find(({ isDefault }) => isDefault);
  if (!sold) return salePrice;
  const whole = [sold, ...saleUnits].find(
    ({ active, conversionFactorToBase }) => active && conversionFactorToBase === 1,
  );
  return whole?.price ?? roundMoney(sold.price / stockUnitsPerSale(sold.conversionFactorToBase));
}
