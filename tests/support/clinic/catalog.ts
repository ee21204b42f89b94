/*
 * Builds what the made-up clinic sells and stocks, and later turns the stock into product records
 * and purchase movements. createCatalog fixes for each lot what will be left at the end;
 * takeFromStock then only counts what visits use. The quantity bought is worked out backwards as
 * left plus used, so stock can never run short and always agrees with its movements. For that
 * reason toProduct and toPurchases must run after the last visit has been recorded.
 */
import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import { createEmptyInventoryMovement } from '@/catalog/model/movements.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { toLocalDateString } from '@/lib/dates.ts';
import { roundMoney } from '@/lib/money.ts';
import { EXAMS, MANUFACTURERS, PRODUCTS, type ProductEntry, SERVICES } from './catalog-entries.ts';
import type { SeededRandom } from './random.ts';

const DAY = 86_400_000;
/**
 * Over two years, some 730 days, this gives ceil(730 / 240) = 4 lots, bought on days 0, 240, 480
 * and 720.
 */
const DAYS_BETWEEN_PURCHASES = 240;
const YEARLY_INFLATION = 0.06;
const MARKUP_PERCENT = 60;

/** What visits take from and bill by. */
export interface Catalog {
  readonly services: readonly ServiceRecord[];
  readonly exams: readonly Exam[];
  readonly products: readonly StockedProduct[];
}

export interface StockedProduct extends ProductEntry {
  readonly id: string;
  readonly code: string;
  readonly manufacturer: string;
  readonly salePrice: number;
  /** In the order of their purchase; a visit takes from the lot that was open on its day. */
  readonly lots: readonly Lot[];
}

interface Lot {
  readonly batchNumber: string;
  readonly receivedAt: string;
  readonly expiryDate: string;
  readonly unitCost: number;
  /**
   * Drawn once when the lot is made and not lowered by use.
   */
  readonly left: number;
  /**
   * The one field that changes: takeFromStock adds to it, and the purchased quantity depends on
   * it.
   */
  used: number;
}

/**
 * Ids and lots are drawn from the shared generator in the order written here, so moving a line
 * changes everything drawn afterwards.
 */
export function createCatalog(random: SeededRandom, start: Date, today: Date): Catalog {
  const record = {
    schemaVersion: 1,
    status: 'ATIVO',
    notes: '',
    syncStatus: 'synced',
    createdAt: start.toISOString(),
    updatedAt: start.toISOString(),
  } as const;
  // Keeps the makers of one product side by side, which the running number in the product code
  // follows.
  const entries = PRODUCTS.flatMap((entry) =>
    MANUFACTURERS.map((manufacturer) => ({ ...entry, manufacturer })),
  );
  return {
    services: SERVICES.map((entry) => ({
      ...record,
      ...entry,
      id: random.id('service'),
      workflowGrid: 'default',
    })),
    exams: EXAMS.map((entry) => ({ ...record, ...entry, id: random.id('exam') })),
    products: entries.map((entry, index) => ({
      ...entry,
      id: random.id('product'),
      code: `PRD-${String(index + 1).padStart(4, '0')}`,
      salePrice: roundMoney(entry.baseCost * (1 + MARKUP_PERCENT / 100)),
      lots: buyLots(random, entry, start, today),
    })),
  };
}

function buyLots(random: SeededRandom, { baseCost }: ProductEntry, start: Date, today: Date): Lot[] {
  // Rounds up, so a begun interval has its purchase too. A start equal to today gives no lots at
  // all.
  const purchases = Math.ceil((today.getTime() - start.getTime()) / (DAYS_BETWEEN_PURCHASES * DAY));
  return Array.from({ length: purchases }, (_, index) => {
    const bought = start.getTime() + index * DAYS_BETWEEN_PURCHASES * DAY;
    // Older lots cost less: a base cost of 58 bought 730 days ago becomes 58 / 1.06², or 51.62.
    const yearsAgo = (today.getTime() - bought) / (365 * DAY);
    // True for the last two lots, not just the newest; all earlier ones are used up by today.
    const isLast = index >= purchases - 2;
    return {
      batchNumber: `L${random.digits(6)}`,
      receivedAt: new Date(bought).toISOString(),
      expiryDate: toLocalDateString(new Date(bought + random.between(200, 900) * DAY)),
      unitCost: roundMoney(baseCost / (1 + YEARLY_INFLATION) ** yearsAgo),
      left: isLast ? random.between(0, 40) : 0,
      used: 0,
    };
  });
}

/** Gives the number of the lot that was open at that time. */
export function takeFromStock({ lots }: StockedProduct, time: string, quantity: number): string {
  // Compares timestamps as text, which follows time only if both have the same ISO form in UTC. A
  // time before the first purchase falls back to the first lot.
  const lot = lots.findLast(({ receivedAt }) => receivedAt <= time) ?? lots[0];
  // Happens only for a product without lots; the empty string then stands for no batch.
  if (!lot) return '';
  lot.used += quantity;
  return lot.batchNumber;
}

/** The product as it stands once all visits have taken their share. */
export function toProduct(stocked: StockedProduct): Product {
  // Takes lots and form out of the spread, since the record carries them under other names and
  // shapes.
  const { lots, form = '', ...entry } = stocked;
  const [first] = lots;
  const last = lots.at(-1);
  return normalizeProduct({
    ...entry,
    formaFarmaceutica: form,
    controlado: entry.category === 'Anestésico',
    realCost: entry.baseCost,
    markupPercent: MARKUP_PERCENT,
    minimumStock: 10,
    reorderPoint: 15,
    stockQuantity: lots.reduce((total, lot) => total + lot.left, 0),
    batches: lots.map((lot) => ({
      batchNumber: lot.batchNumber,
      expiryDate: lot.expiryDate,
      quantity: lot.left,
      quantityInitial: lot.left + lot.used,
      unitCost: lot.unitCost,
      createdAt: lot.receivedAt,
    })),
    createdAt: first?.receivedAt,
    updatedAt: last?.receivedAt,
  });
}

/**
 * One incoming movement for each lot. With 12 left and 30 used it brings in 42, and the outgoing
 * 30 lead back to the 12 that toProduct reports.
 */
export function toPurchases(random: SeededRandom, product: StockedProduct): InventoryMovement[] {
  return product.lots.map((lot) => {
    const time = lot.receivedAt;
    return {
      ...createEmptyInventoryMovement(),
      id: random.id('mov'),
      productId: product.id,
      productName: product.name,
      batchNumber: lot.batchNumber,
      quantity: lot.left + lot.used,
      movementType: 'IN',
      sourceType: 'purchase_manual',
      unitCost: lot.unitCost,
      syncStatus: 'synced',
      occurredAt: time,
      createdAt: time,
      updatedAt: time,
    };
  });
}
