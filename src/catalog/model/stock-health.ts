/*
 * Grades each lot of a product by how near it is to its expiry date and how long it will last at
 * the given daily demand, then sums the lots up into one report. assessProductStockHealth settles
 * the date and the demand once, sends every lot through assessBatchStockHealth, and puts the
 * results in the order in which they should be used. Product status, the totals by status, the
 * value at risk and the next lot to use are all read from that graded list, while physical,
 * reserved and available stock come from the product itself.
 */
import { daysBetweenIsoDates, extractIsoDate, todayLocalDate } from '@/lib/dates.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { roundTo, type Stored } from '@/lib/values.ts';
import {
  getAvailableStock,
  getBatchAvailableQuantity,
  getBatchBlockingStatus,
  getPhysicalStock,
  getReservedStock,
} from './batch-quantities.ts';
import { compareBatchesFefo } from './fefo.ts';
import { type LotPolicy, resolveLotPolicy } from './lot-policy.ts';
import type { Product } from './product-record.ts';
import { nonNegativeDecimal4Or, positiveOrZero, roundQuantity, sumQuantities } from './quantity.ts';
import type { GoodsCost, ProductBatch } from './stock-types.ts';
import { STOCK_HEALTH_ACTIONS, STOCK_HEALTH_LABELS, type StockHealthStatus } from './stock-vocabulary.ts';

/** All of a lot in one of these is lost to the clinic, or can't be used until somebody acts. */
const UNUSABLE_STATUSES: readonly StockHealthStatus[] = [
  'expired',
  'missing_expiry',
  'blocked',
  'discarded',
  'returned',
];

/** The status of a product is the first of these that a lot with free stock has. */
const WORST_FIRST: readonly StockHealthStatus[] = [
  'expired',
  'missing_expiry',
  'blocked',
  'critical',
  'near_expiry',
  'attention_low_turnover',
  'discarded',
  'returned',
];

/**
 * Usable and at-risk quantities split the free stock between them: what is not at risk is usable.
 */
export interface BatchStockHealth extends GoodsCost {
  batchNumber: string;
  status: StockHealthStatus;
  label: string;
  action: string;
  /**
   * Below zero once the expiry date has passed, 0 on the day itself, null when no number of days
   * can be told.
   */
  daysUntilExpiry: number | null;
  quantityPhysical: number;
  quantityReserved: number;
  quantityAvailable: number;
  quantityUsable: number;
  /** Free stock that can't be used, or won't be before it expires. */
  quantityAtRisk: number;
  financialValueAtRisk: number;
  expiresAt: string;
  removalAt: string;
  alertAt: string;
}

/**
 * The stock figures by status count free stock only. Healthy and slow-moving lots have no figure
 * of their own, so these needn't add up to availableStock.
 */
export interface StockHealthReport {
  productStatus: StockHealthStatus;
  label: string;
  action: string;
  physicalStock: number;
  reservedStock: number;
  availableStock: number;
  usableStock: number;
  expiredStock: number;
  criticalStock: number;
  nearExpiryStock: number;
  missingExpiryStock: number;
  blockedStock: number;
  financialValueAtRisk: number;
  nextBatchToUse: BatchStockHealth | null;
  /** First to expire, first. */
  batches: BatchStockHealth[];
}

export interface StockHealthOptions {
  /** A date or time, read by the date written in it; today where the clinic is, when not given. */
  asOf?: string | undefined;
  /**
   * Stock units per day. Missing or not positive, it switches off the checks on slow turnover.
   */
  averageDailyDemand?: number | undefined;
}

export function assessBatchStockHealth(
  product: Stored<LotPolicy>,
  batch: ProductBatch,
  asOf: string,
  averageDailyDemand: number,
): BatchStockHealth {
  const quantityAvailable = getBatchAvailableQuantity(batch);
  const expiresAt = extractIsoDate(batch.expiryDate);
  const daysUntilExpiry = daysBetweenIsoDates(expiresAt, asOf);
  // A blocking status goes before the dates: a blocked lot that is also past its expiry stays
  // blocked, not expired.
  const status =
    getBatchBlockingStatus(batch) ??
    resolveExpiryStatus(resolveLotPolicy(product), quantityAvailable, daysUntilExpiry, averageDailyDemand);
  // An unusable lot is at risk as a whole, any other only with what demand won't use up in time.
  const quantityAtRisk = UNUSABLE_STATUSES.includes(status)
    ? quantityAvailable
    : quantityLeftAtExpiry(quantityAvailable, daysUntilExpiry, averageDailyDemand);
  // A lot without a known cost adds nothing to the value at risk, however much of it is lost.
  const unitCost = positiveOrZero(batch.unitCost);
  return {
    batchNumber: batch.batchNumber,
    status,
    label: STOCK_HEALTH_LABELS[status],
    action: STOCK_HEALTH_ACTIONS[status],
    daysUntilExpiry,
    quantityPhysical: nonNegativeDecimal4Or(batch.quantity),
    quantityReserved: nonNegativeDecimal4Or(batch.reservedQuantity),
    quantityAvailable,
    quantityUsable: roundQuantity(quantityAvailable - quantityAtRisk),
    quantityAtRisk,
    financialValueAtRisk: roundTo(quantityAtRisk * unitCost, 2),
    expiresAt,
    removalAt: extractIsoDate(batch.removalAt ?? ''),
    alertAt: extractIsoDate(batch.alertAt ?? ''),
    unitCost,
    ...presentFields({ isFree: batch.isFree }),
  };
}

export function assessProductStockHealth(
  product: Pick<Product, 'batches' | 'stockQuantity'> & Stored<LotPolicy>,
  options: StockHealthOptions = {},
): StockHealthReport {
  const asOf = options.asOf ?? todayLocalDate();
  const demand = positiveOrZero(options.averageDailyDemand);
  // Sorting works on the mapped list, so product.batches keeps its order. The date is cut to ten
  // characters because asOf may carry a time as well.
  const batches = product.batches
    .map((batch) => assessBatchStockHealth(product, batch, asOf, demand))
    .sort((a, b) => compareBatchesFefo(toFefoKey(a), toFefoKey(b), asOf.slice(0, 10)));
  const productStatus = resolveProductHealthStatus(batches);
  const availableStock = getAvailableStock(product);
  // More than the clinic has where another lot is below zero: those bottles were used from somewhere.
  const usableInLots = sumQuantities(batches.map((batch) => batch.quantityUsable));
  // A product without lots has nothing to grade: it is healthy, and all its available stock counts
  // as usable. With lots, the lower figure holds, so 10 usable in the lots and 6 available give 6.
  return {
    productStatus,
    label: STOCK_HEALTH_LABELS[productStatus],
    action: STOCK_HEALTH_ACTIONS[productStatus],
    physicalStock: getPhysicalStock(product),
    reservedStock: getReservedStock(product),
    availableStock,
    usableStock: batches.length > 0 ? Math.min(usableInLots, availableStock) : availableStock,
    expiredStock: sumAvailableByHealthStatus(batches, 'expired'),
    criticalStock: sumAvailableByHealthStatus(batches, 'critical'),
    nearExpiryStock: sumAvailableByHealthStatus(batches, 'near_expiry'),
    missingExpiryStock: sumAvailableByHealthStatus(batches, 'missing_expiry'),
    blockedStock: sumAvailableByHealthStatus(batches, 'blocked', 'discarded', 'returned'),
    financialValueAtRisk: roundTo(
      batches.reduce((total, batch) => total + batch.financialValueAtRisk, 0),
      2,
    ),
    nextBatchToUse: batches.find((batch) => batch.quantityUsable > 0) ?? null,
    batches,
  };
}

/**
 * Lots without free stock have no say, so an expired lot that is used up no longer marks the
 * product. One critical lot beside ten healthy ones makes it critical.
 */
export function resolveProductHealthStatus(batches: readonly BatchStockHealth[]): StockHealthStatus {
  const inStock = batches.filter((batch) => batch.quantityAvailable > 0);
  return WORST_FIRST.find((status) => inStock.some((batch) => batch.status === status)) ?? 'healthy';
}

export function sumAvailableByHealthStatus(
  batches: readonly BatchStockHealth[],
  ...statuses: StockHealthStatus[]
): number {
  const matching = batches.filter((batch) => statuses.includes(batch.status));
  return sumQuantities(matching.map((batch) => batch.quantityAvailable));
}

function resolveExpiryStatus(
  policy: LotPolicy,
  available: number,
  daysUntilExpiry: number | null,
  demand: number,
): StockHealthStatus {
  // A lot without a date falls through to the turnover checks when it is empty or its policy needs
  // no date. Only the coverage limit can then apply to it.
  if (daysUntilExpiry === null) {
    if (policy.requiresExpirationDate && available > 0) return 'missing_expiry';
  } else {
    // The strictest of the three limits decides. With 15, 30 and 7 days a lot is critical from 30
    // days down, and an alert at 30 or fewer would never show as near_expiry.
    const criticalDays = Math.max(
      policy.criticalDaysBeforeExpiry,
      policy.removalDaysBeforeExpiry,
      policy.minimumShelfLifeAtUseDays,
    );
    // The order matters: each test takes in the days of those before it, so the worst status has
    // to be tried first.
    if (daysUntilExpiry < 0) return 'expired';
    if (daysUntilExpiry <= criticalDays) return 'critical';
    if (daysUntilExpiry <= policy.alertDaysBeforeExpiry) return 'near_expiry';
  }
  // Without demand the cover is 0 days, which exceeds neither limit below. With 100 free and 2
  // used a day it is 50 days, too long for a lot that expires in 40.
  const coverDays = demand > 0 ? available / demand : 0;
  const outlastsExpiry = daysUntilExpiry !== null && coverDays > daysUntilExpiry;
  // A maximum of 0 means no limit.
  const outlastsLimit = policy.maxCoverageDays > 0 && coverDays > policy.maxCoverageDays;
  return outlastsExpiry || outlastsLimit ? 'attention_low_turnover' : 'healthy';
}

/** Without a known demand nobody can say what will be left. */
function quantityLeftAtExpiry(available: number, daysUntilExpiry: number | null, demand: number): number {
  if (daysUntilExpiry === null || demand <= 0) return 0;
  // With 100 free, 30 days to go and 2 used a day, 60 will be used and 40 left. With 50 free
  // nothing is left, and the floor keeps the result from going to -10.
  return roundQuantity(Math.max(0, available - daysUntilExpiry * demand));
}

/**
 * A health record keeps no creation date, so each lot gets the same one here and only the expiry
 * date can tell two lots apart.
 */
function toFefoKey(health: BatchStockHealth): Pick<ProductBatch, 'expiryDate' | 'createdAt'> {
  return { expiryDate: health.expiresAt, createdAt: '' };
}
