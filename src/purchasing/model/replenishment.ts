/*
 * Decides whether a product has to be bought now, how much of it and how urgently. Consumption
 * becomes a daily demand, and with the product's purchase targets this gives a reorder point and a
 * target stock. Stock that can still be used plus open orders is held against the reorder point,
 * and the gap up to the target becomes the suggestion. The other functions tell which
 * recommendations go to one supplier and in which order they are listed.
 */
import type { Product } from '@/catalog/model/product-record.ts';
import { formatQuantityPtBr, roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import {
  applyPurchaseQuantityRules,
  computeExpectedStockoutAt,
  positiveOr,
} from '@/catalog/model/replenishment.ts';
import { assessProductStockHealth, type StockHealthReport } from '@/catalog/model/stock-health.ts';
import { localDateOf } from '@/lib/dates.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import { isOneOf } from '@/lib/values.ts';
import type { ReplenishmentSnapshot } from './order.ts';

/**
 * Also the window for purchase suggestions of products without a last purchase.
 */
export const REPLENISHMENT_PERIOD_DAYS = 90;
const USUAL_LEAD_DAYS = 7;
const USUAL_COVERAGE_DAYS = 30;

/** A product that has to be bought now, with the figures that say so. */
export interface ReplenishmentRecommendation extends ReplenishmentSnapshot {
  product: Product;
  severity: 'critical' | 'warning';
  supplierId: string;
  supplierName: string;
}

export interface ProductNeeds {
  /** What the clinic used of it within the period. */
  consumption: number;
  /**
   * Divides the consumption, so it has to be above zero.
   */
  periodDays: number;
  /** Ordered, and not here yet. */
  openPurchaseQuantity: number;
  /** An instant. */
  asOf: string;
}

interface Targets {
  leadTimeDays: number;
  safetyStockQuantity: number;
  targetCoverageDays: number;
}

export function readPurchaseTargets(product: Product): Targets {
  // An unset value and 0 both fall back to the usual days, and a fraction such as 0.5 still makes
  // one whole day.
  const leadTimeDays = Math.max(1, Math.trunc(product.leadTimeDays || USUAL_LEAD_DAYS));
  const coverage = Math.trunc(product.targetCoverageDays || USUAL_COVERAGE_DAYS);
  // Minimum stock stands in for a missing safety stock. Coverage is never shorter than the lead
  // time: with 45 days of delivery and 30 of coverage, 45 are planned, or the goods would run out
  // before the next ones arrive.
  return {
    leadTimeDays,
    safetyStockQuantity: positiveOr(product.safetyStockQuantity, positiveOr(product.minimumStock)),
    targetCoverageDays: Math.max(leadTimeDays, coverage),
  };
}

/** Null for a product of which enough is here or on its way. */
export function recommendReplenishment(
  product: Product,
  { consumption, periodDays, openPurchaseQuantity, asOf }: ProductNeeds,
): ReplenishmentRecommendation | null {
  const round = roundQuantity;
  // More returned than used counts as no demand, not as a negative one.
  const averageDailyDemand = round(Math.max(0, consumption) / periodDays);
  const { leadTimeDays, safetyStockQuantity, targetCoverageDays } = readPurchaseTargets(product);
  const assessed = assessProductStockHealth(product, { asOf: localDateOf(asOf), averageDailyDemand });
  const usableStock = countUsableMeanwhile(assessed, targetCoverageDays);
  // Carries the wider count of usable stock into the severity and the reason, while the assessed
  // figure is kept apart for the stockout date.
  const health = { ...assessed, usableStock };
  const neededMeanwhile = averageDailyDemand * leadTimeDays + safetyStockQuantity;
  // A registered reorder point goes before the computed one. With 2 a day, 7 days of delivery and
  // a safety stock of 10, the computed one is 24.
  const reorderPoint = positiveOr(product.reorderPoint, neededMeanwhile);
  const minimumStock = positiveOr(product.minimumStock);
  const neededForCoverage = averageDailyDemand * targetCoverageDays + safetyStockQuantity;
  // In the same case 30 days of coverage ask for 2 × 30 + 10 = 70, so with 20 projected the gap is
  // 50.
  const targetStockQuantity = round(Math.max(reorderPoint, neededForCoverage, minimumStock));
  const projected = round(usableStock + openPurchaseQuantity);
  const gap = Math.max(0, targetStockQuantity - projected);
  const suggestedQuantity = applyPurchaseQuantityRules(gap, product);
  // Reaching the reorder point is enough to be recommended: at a point of 24, a projected stock of
  // 24 is, and 25 is not. Open orders count here, so what was ordered is not asked for twice.
  if (projected > reorderPoint || suggestedQuantity <= 0) return null;

  // Open orders are left out here: goods on their way do not help a shelf that is already down to
  // its safety or minimum stock.
  const isCritical =
    isOneOf(['expired', 'missing_expiry', 'critical'], health.productStatus) ||
    usableStock <= Math.max(safetyStockQuantity, minimumStock);
  return {
    product,
    productId: product.id,
    productName: product.name,
    supplierId: product.supplierId,
    supplierName: product.supplierName,
    severity: isCritical ? 'critical' : 'warning',
    calculatedAt: asOf,
    periodDays,
    availableStock: usableStock,
    physicalStock: health.physicalStock,
    reservedStock: health.reservedStock,
    openPurchaseQuantity,
    averageDailyDemand,
    leadTimeDays,
    safetyStockQuantity,
    reorderPoint: round(reorderPoint),
    targetCoverageDays,
    targetStockQuantity,
    suggestedQuantity,
    expectedStockoutAt: computeExpectedStockoutAt(asOf, assessed.usableStock, averageDailyDemand),
    reason: explain({ projected, reorderPoint, periodDays, isUsed: averageDailyDemand > 0 }, health),
  };
}

/**
 * What sells too slowly to be used up is there all the same until it expires: with one vaccine used in three months, 18
 * good for eleven weeks counted as 0,88, and fifteen more were to be bought at once.
 */
function countUsableMeanwhile(health: StockHealthReport, plannedDays: number): number {
  // A lot without a known expiry counts as 0 days left and adds nothing. Nor does one that expires
  // within the planned days.
  const lasting = health.batches.filter(
    ({ quantityUsable, daysUntilExpiry }) => quantityUsable > 0 && (daysUntilExpiry ?? 0) > plannedDays,
  );
  const leftOver = sumQuantities(lasting.map(({ quantityAtRisk }) => quantityAtRisk));
  // With 5 usable and 13 at risk in lasting lots, 18 count as usable, but only 16 if no more are
  // available.
  return Math.min(roundQuantity(health.usableStock + leftOver), health.availableStock);
}

type RecommendedSupplier = Pick<ReplenishmentRecommendation, 'supplierId' | 'supplierName'>;

/** One whose supplier was typed bears only its name. */
export function isBoughtTogether(a: RecommendedSupplier, b: RecommendedSupplier): boolean {
  // Ids decide only when both sides have one; otherwise the names are compared, folded so that
  // their spelling matters less.
  if (a.supplierId && b.supplierId) return a.supplierId === b.supplierId;
  return foldSearchText(a.supplierName) === foldSearchText(b.supplierName);
}

/** What is urgent first, then by name. */
export function compareRecommendations(
  a: ReplenishmentRecommendation,
  b: ReplenishmentRecommendation,
): number {
  // Gives 1 when only b is critical, which puts b first, and 0 when both are alike, which lets the
  // name decide.
  const urgency = Number(b.severity === 'critical') - Number(a.severity === 'critical');
  return urgency || compareAlphaNumeric(a.productName, b.productName);
}

interface Grounds {
  projected: number;
  reorderPoint: number;
  periodDays: number;
  isUsed: boolean;
}

function explain({ projected, reorderPoint, periodDays, isUsed }: Grounds, health: StockHealthReport) {
  const [stock, point] = [projected, reorderPoint].map(formatQuantityPtBr);
  // Without demand the text speaks of a registered reorder point and says that recent consumption
  // is too low, instead of naming a period.
  const shortage = isUsed
    ? `Estoque utilizável projetado (${stock}) abaixo do ponto de reposição (${point}) considerando ${periodDays} dias de consumo.`
    : `Estoque utilizável projetado (${stock}) abaixo do ponto de reposição cadastrado (${point}), sem consumo médio recente suficiente.`;
  const { availableStock, usableStock, financialValueAtRisk, label } = health;
  // The sentence on stock health is added if part of the available stock is not usable, or if
  // money is at risk through it.
  if (availableStock === usableStock && financialValueAtRisk <= 0) return shortage;
  const [usable, available] = [usableStock, availableStock].map(formatQuantityPtBr);
  return `${shortage} Saúde do estoque: ${label}, ${usable} utilizável de ${available} disponível.`;
}
