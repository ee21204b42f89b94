import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity } from '@/catalog/model/quantity.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { EncounterItem } from './item.ts';

/** One name under which a product was sold and that it doesn't have. */
export interface HistoricalNameSummary {
  catalogItemName: string;
  normalizedKey: string;
  itemCount: number;
  totalQuantity: number;
  firstOccurrence: string;
  lastOccurrence: string;
}

export interface MisidentifiedProductCandidate {
  productId: string;
  currentName: string;
  currentCode: string;
  /** Most frequent first. */
  historicalNames: HistoricalNameSummary[];
  totalAffectedItems: number;
}

/** Two spaces or capitals make no other name; accents do. */
export function normalizeItemNameKey(name: string): string {
  return name.trim().toLocaleLowerCase('pt-BR').replace(/\s+/g, ' ');
}

/** What a line of the product is rightly called: millilitres out of a bottle have their own name and price. */
export function nameOfSoldItem(
  { name, code, saleUnits }: Pick<Product, 'name' | 'code' | 'saleUnits'>,
  item: Pick<EncounterItem, 'saleUnitId'>,
): Pick<EncounterItem, 'catalogItemName' | 'catalogItemCode'> {
  const unit = saleUnits.find(({ id }) => id === item.saleUnitId);
  // Earlier versions left the bottle its old name when its product got another one.
  if (unit?.isDefault && unit.conversionFactorToBase === 1)
    return { catalogItemName: name, catalogItemCode: code };
  return { catalogItemName: unit?.displayName || name, catalogItemCode: unit?.code || code };
}

export function isSoldProduct(item: Pick<EncounterItem, 'type' | 'catalogItemId' | 'deletedAt'>): boolean {
  return item.type === 'product' && item.catalogItemId !== '' && !item.deletedAt;
}

/** Gathers wrong names while a long history is read page by page. */
export class MisnamedItems {
  private readonly products: ReadonlyMap<string, Product>;
  private readonly found = new Map<string, Map<string, HistoricalNameSummary>>();

  constructor(products: readonly Product[]) {
    this.products = new Map(products.map((product) => [product.id, product]));
  }

  add(item: EncounterItem): void {
    const product = isSoldProduct(item) && this.products.get(item.catalogItemId);
    if (!product) return;
    const key = normalizeItemNameKey(item.catalogItemName);
    if (!key || key === normalizeItemNameKey(nameOfSoldItem(product, item).catalogItemName)) return;
    const names = this.found.get(product.id) ?? new Map<string, HistoricalNameSummary>();
    this.found.set(product.id, names.set(key, addTo(names.get(key), item, key)));
  }

  /** Most affected first. */
  listCandidates(): MisidentifiedProductCandidate[] {
    return [...this.found]
      .map(([productId, names]) => {
        const product = this.products.get(productId);
        const historicalNames = [...names.values()].sort((a, b) => b.itemCount - a.itemCount);
        return {
          productId,
          currentName: product?.name ?? '',
          currentCode: product?.code ?? '',
          historicalNames,
          totalAffectedItems: historicalNames.reduce((total, { itemCount }) => total + itemCount, 0),
        };
      })
      .sort((a, b) => b.totalAffectedItems - a.totalAffectedItems);
  }
}

function addTo(
  summary: HistoricalNameSummary | undefined,
  { catalogItemName, quantity, createdAt = '' }: EncounterItem,
  normalizedKey: string,
): HistoricalNameSummary {
  const occurrences = [summary?.firstOccurrence, summary?.lastOccurrence, createdAt]
    .filter((time) => time !== undefined)
    .sort(compareCodeUnits);
  return {
    catalogItemName: summary?.catalogItemName ?? catalogItemName,
    normalizedKey,
    itemCount: (summary?.itemCount ?? 0) + 1,
    totalQuantity: roundQuantity((summary?.totalQuantity ?? 0) + (Number(quantity) || 0)),
    firstOccurrence: occurrences[0] ?? '',
    lastOccurrence: occurrences.at(-1) ?? '',
  };
}
