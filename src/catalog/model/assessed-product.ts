/*
 * Joins each product with its stock report, its value, the quick filters that find it and its
 * searchable text. Lists take these entries from assessProducts, narrow them with searchProducts
 * and sum them with computeCatalogMetrics, so a row and a figure rest on the same assessment. The
 * report is made first, because value and filters are both derived from it.
 */
import { todayLocalDate } from '@/lib/dates.ts';
import { roundMoney } from '@/lib/money.ts';
import { findsWords, foldSearchText } from '@/lib/search-text.ts';
import type { Product } from './product-record.ts';
import { SHOWN_STOCK_QUANTITY, STOCK_QUANTITY_EPSILON } from './quantity.ts';
import { costOfLot, getProductUnitCost, isCostKnown } from './sale-units.ts';
import { assessProductStockHealth, type StockHealthReport } from './stock-health.ts';

/**
 * The keys are the filters themselves: the type, the conditions of a product and the counters all
 * follow from them. A new key therefore needs its condition in findConditions.
 */
export const CATALOG_QUICK_FILTERS = {
  all: 'Todos',
  critical: 'Críticos',
  low: 'Baixo',
  zero: 'Zerados',
  negative: 'Negativos',
  expired: 'Vencidos',
  nearExpiry: 'Vencem breve',
  missingLot: 'Sem lote',
  missingEan: 'Sem EAN',
  withoutImage: 'Sem imagem',
  controlled: 'Controlados',
  pending: 'Sync',
  ok: 'OK',
} as const;
export type CatalogQuickFilter = keyof typeof CATALOG_QUICK_FILTERS;

export interface ProductStockValue {
  /** Of what can still be used, in reais. */
  value: number;
  /** Some of it has no cost: the value is too low. */
  missingCost: boolean;
}

/** A product with all that lists, filters and figures ask of its stock. */
export interface AssessedProduct {
  readonly product: Product;
  readonly health: StockHealthReport;
  readonly stockValue: ProductStockValue;
  /** Under which quick filters it is found. */
  readonly found: Readonly<Record<CatalogQuickFilter, boolean>>;
  /** Folded. */
  readonly text: string;
}

/** Thirteen filters and all figures ask for the same report: made once, until the product or the day is another. */
const assessed = new WeakMap<Product, { today: string; entry: AssessedProduct }>();

export function assessProducts(products: readonly Product[]): AssessedProduct[] {
  const today = todayLocalDate();
  return products.map((product) => {
    // Looked up by object identity: a product changed in place would keep its old entry, so a
    // change must arrive as a new object. Entries vanish with products that nobody holds any more.
    const known = assessed.get(product);
    if (known?.today === today) return known.entry;
    const entry = assessProduct(product);
    assessed.set(product, { today, entry });
    return entry;
  });
}

export function assessProduct(product: Product): AssessedProduct {
  const health = assessProductStockHealth(product);
  return {
    product,
    health,
    stockValue: computeProductStockValue(product, health),
    found: findConditions(product, health),
    text: foldSearchText(listSearchTexts(product).join(' ')),
  };
}

export interface CatalogSearch {
  search: string;
  quickFilter: CatalogQuickFilter;
  status: Product['status'] | 'all';
}

export function searchProducts(
  products: readonly AssessedProduct[],
  wanted: CatalogSearch,
): AssessedProduct[] {
  // The search is prepared once and then asked of every product's folded text.
  const isFound = findsWords(wanted.search);
  return products.filter(
    ({ product, found, text }) =>
      (wanted.status === 'all' || product.status === wanted.status) &&
      found[wanted.quickFilter] &&
      isFound(text),
  );
}

export interface CatalogMetrics extends Record<CatalogQuickFilter, number> {
  active: number;
  stockValue: number;
  unpriced: number;
}

/** Inactive products count too: their stock still lies on the shelf. */
export function computeCatalogMetrics(products: readonly AssessedProduct[]): CatalogMetrics {
  // Each filter starts at 0, so one that finds nothing still has a figure. A product counts under
  // every filter that finds it; the counts therefore don't add up to "all".
  const counts = Object.fromEntries(
    Object.keys(CATALOG_QUICK_FILTERS).map((filter) => [filter, 0]),
  ) as Record<CatalogQuickFilter, number>;
  for (const { found } of products) {
    for (const filter in found)
      if (found[filter as CatalogQuickFilter]) counts[filter as CatalogQuickFilter] += 1;
  }
  // The total is rounded after each addition, so that binary fractions don't pile up over a long
  // list.
  return {
    ...counts,
    active: products.filter(({ product }) => product.status === 'ATIVO').length,
    stockValue: products.reduce((total, { stockValue }) => roundMoney(total + stockValue.value), 0),
    unpriced: products.filter(({ stockValue }) => stockValue.missingCost).length,
  };
}

export function computeProductStockValue(product: Product, health: StockHealthReport): ProductStockValue {
  // A product without lots is valued as if it were one lot: its usable stock at the product's own
  // unit cost.
  const lots =
    health.batches.length > 0
      ? health.batches
      : [{ quantityUsable: health.usableStock, unitCost: getProductUnitCost(product) }];
  // Only these lots decide whether a cost is missing; an unpriced lot that can't be used doesn't
  // make the value incomplete.
  const usable = lots.filter(({ quantityUsable }) => quantityUsable > 0);
  // Brought to the car while six of them were being used, 24 bags were worth 24.
  const usedElsewhere = product.batches
    .filter(({ quantity }) => quantity < 0)
    .map((lot) => ({ quantityUsable: lot.quantity, ...costOfLot(product, lot) }));
  // Negative lots subtract: 24 at 11 and 2 at 20, less 6 at 11, give 238. A cost below zero counts
  // as 0, so it can't turn the sign of a lot.
  const value = [...usable, ...usedElsewhere].reduce(
    (total, lot) => total + lot.quantityUsable * Math.max(0, lot.unitCost),
    0,
  );
  // More may have been used than the usable lots are worth: 2 at 20 less 6 at 11 would be -26, and
  // is shown as 0.
  return { value: roundMoney(Math.max(0, value)), missingCost: !usable.every(isCostKnown) };
}

function findConditions(product: Product, health: StockHealthReport): Record<CatalogQuickFilter, boolean> {
  const { physicalStock, usableStock, productStatus } = health;
  // Negative begins at the smallest quantity that is shown, and anything nearer to nothing is
  // zero. The remainder of -0.0003 after a vial's last dose is thus zero, and no product is both.
  const negative = physicalStock <= -SHOWN_STOCK_QUANTITY;
  const zero = Math.abs(physicalStock) < SHOWN_STOCK_QUANTITY;
  // A minimum of 0 means that none is set. With a minimum of 10 and a reorder point of 20, a
  // usable stock of 10 is critical, and "low" gives way to it.
  const critical =
    negative ||
    ['expired', 'missing_expiry', 'blocked', 'critical'].includes(productStatus) ||
    (product.minimumStock > 0 && usableStock <= product.minimumStock);
  const isLow = product.reorderPoint > 0 && usableStock <= product.reorderPoint;
  // The product has one status for all its lots, and a graver one can hide this, so the quantity
  // near expiry is asked as well.
  const nearExpiry = productStatus === 'near_expiry' || health.nearExpiryStock > STOCK_QUANTITY_EPSILON;
  // Applies only while there is stock. Goods outside any lot count, and so does a lot with a blank
  // number, unless nothing of it is available.
  const missingLot =
    product.requiresLot &&
    physicalStock > STOCK_QUANTITY_EPSILON &&
    (health.batches.length === 0 ||
      health.batches.some(
        (lot) => lot.quantityAvailable > STOCK_QUANTITY_EPSILON && !lot.batchNumber.trim(),
      ));
  const pending = product.syncStatus !== 'synced';
  // A missing EAN, a missing image or a controlled product doesn't prevent "ok". Negative stock
  // does, by way of critical. Low stock is tested before critical displaces it.
  return {
    all: true,
    critical,
    low: isLow && !critical,
    zero,
    negative,
    expired: productStatus === 'expired' || health.expiredStock > STOCK_QUANTITY_EPSILON,
    nearExpiry,
    missingLot,
    missingEan: product.ean.trim() === '',
    withoutImage: product.assets.length === 0,
    controlled:
      product.controlado || product.requiresPrescription || ['preta', 'vermelha'].includes(product.tarja),
    pending,
    ok: !(pending || critical || isLow || zero || nearExpiry || missingLot),
  };
}

/**
 * Aliases and lot numbers belong here too, so a code read from a box leads to its product. The
 * texts are joined before the search, so its words may come from different fields.
 */
function listSearchTexts(product: Product): string[] {
  return [
    product.name,
    product.ean,
    product.code,
    product.category,
    product.manufacturer,
    product.principioAtivo,
    product.concentracao,
    product.supplierName,
    product.xmlComplement,
    product.notes,
    ...product.eanAliases.map(({ code }) => code),
    ...product.batches.map(({ batchNumber }) => batchNumber),
  ];
}
