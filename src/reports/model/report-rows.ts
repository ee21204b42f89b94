/*
 * Turns the metrics of single sale lines into one report row per item, and those rows into the
 * totals of the summary. Lines are grouped by item key, each group becomes a row, and splitting by
 * type and summarizing then work on finished rows, so aggregation has to come first. Rows, days
 * and summary all get their amounts from the same adding helper. Nothing is kept between calls,
 * and the lists passed in are not reordered.
 */
import { positiveOrZero } from '@/catalog/model/quantity.ts';
import { groupBy } from '@/lib/group-by.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { percentOf, roundCents, sumAmounts } from './amounts.ts';
import { saleUnitsPerStockUnit } from './item-costs.ts';
import {
  type CostCounts,
  REPORT_AMOUNTS,
  type ReportAmounts,
  type ReportItemRow,
  type ReportSummary,
  type ReportTimePoint,
  type RowsByType,
} from './report.ts';
import type { ReportItemMetric, ReportLines } from './report-lines.ts';

/**
 * Shared by all comparisons, as building a collator costs far more than using one. It places
 * accented names beside their plain letters instead of after "z".
 */
const nameCollator = new Intl.Collator('pt-BR');

/** One row for each product, service and exam, the most profitable first. */
export function aggregateItemRows(metrics: readonly ReportItemMetric[]): ReportItemRow[] {
  const groups = groupBy(metrics, ({ itemIdentity }) => itemIdentity.itemKey);
  // Equal profits fall back to the name, so tied rows don't depend on the order in which the lines
  // came.
  return [...groups.values()]
    .flatMap(toRow)
    .sort((a, b) => b.grossProfit - a.grossProfit || nameCollator.compare(a.itemName, b.itemName));
}

/**
 * Expects the lines of a single item key, because identity and type are read from the first line
 * only. An empty group gives an empty list, which flatMap drops.
 */
function toRow(metrics: readonly ReportItemMetric[]): ReportItemRow[] {
  const [first] = metrics;
  if (!first) return [];
  const { itemKey, itemId, itemName, itemCode, product } = first.itemIdentity;
  // Counted as bottles, millilitres under their own name read "1,2 Flunixin (ML)", at the price of a bottle.
  const whole = isSoldInSeveralUnits(metrics) ? product : undefined;
  const amounts = addUp(metrics);
  const count = (isCounted: (metric: ReportItemMetric) => boolean) => metrics.filter(isCounted).length;
  // Percentages come from the summed amounts, not from an average over lines: profits of 10 on 100
  // and 40 on 50 make 50 on 150, about 33%, not 45%. An empty product name or code also falls back
  // to that of the first line. Lines with a zero or negative factor are left out of salesCount but
  // still enter the cost counts.
  return [
    {
      itemKey,
      itemId,
      itemType: first.item.type,
      itemName: whole?.name || itemName,
      itemCode: whole?.code || itemCode,
      quantity: sumQuantity(metrics),
      ...amounts,
      marginPercent: percentOf(amounts.grossProfit, amounts.netRevenue),
      markupPercent: percentOf(amounts.grossProfit, amounts.costAmount),
      salesCount: count(isSale),
      timeSeries: buildTimeSeries(metrics.map((metric) => ({ ...metric, date: metric.dateKey }))),
      missingCostCount: count(({ missingCost }) => missingCost),
      belowCostCount: count(({ belowCost }) => belowCost),
      inventoryCostCount: count(({ costSource }) => costSource === 'inventory'),
      snapshotCostCount: count(({ costSource }) => costSource === 'snapshot'),
      catalogCostFallbackCount: count(({ costSource }) => costSource === 'catalog'),
    },
  ];
}

/** Of what was sold before, money may go back. */
export function isSale({ factor }: ReportItemMetric): boolean {
  return factor > 0;
}

/** A dose stays one, though its vaccine was stocked by the box before: two of them read "1,04", at R$ 177,88 each. */
function isSoldInSeveralUnits(metrics: readonly ReportItemMetric[]): boolean {
  const factors = metrics.map(({ item }) => saleUnitsPerStockUnit(item));
  const forms = metrics.map(({ item }, place) =>
    item.saleUnitId ? `${item.saleUnitId} ${item.saleUnit}` : factors[place],
  );
  // Both sets must differ. Factors 1 and 50 under two sale units count as several; the same two
  // factors under one unit id and name do not, as only the packing differs. Lines without a unit
  // id are told apart by their factor alone.
  return new Set(factors).size > 1 && new Set(forms).size > 1;
}

/** Bottles and millilitres of one product add up only as what they took from the stock. */
function sumQuantity(metrics: readonly ReportItemMetric[]): number {
  const isMixed = isSoldInSeveralUnits(metrics);
  // Two bottles with 1 unit per stock unit and 25 ml with 50 give 2 / 1 + 25 / 50 = 2.5. Unmixed
  // lines are divided by 1 and keep the quantity as sold. The sign comes from factor, so a line
  // with -1 takes its quantity off again.
  const quantities = metrics.map(
    ({ item, factor }) =>
      (positiveOrZero(item.quantity) * factor) / (isMixed ? saleUnitsPerStockUnit(item) : 1),
  );
  return sumAmounts(quantities);
}

/** One point for each day that has any, in order. */
export function buildTimeSeries(points: readonly ReportTimePoint[]): ReportTimePoint[] {
  // Days without entries get no point, so a reader can't assume consecutive dates. Comparing code
  // units gives calendar order as long as dates are written year first with padded digits.
  return [...groupBy(points, ({ date }) => date)]
    .map(([date, ofDay]) => ({ date, ...addUp(ofDay) }))
    .sort((a, b) => compareCodeUnits(a.date, b.date));
}

/**
 * Filtering keeps the incoming order, so rows sorted by profit stay sorted within each type. The
 * lists share the row objects with the input.
 */
export function splitByType(rows: readonly ReportItemRow[]): RowsByType {
  const ofType = (type: ReportItemRow['itemType']) => rows.filter(({ itemType }) => itemType === type);
  return { product: ofType('product'), service: ofType('service'), exam: ofType('exam') };
}

/**
 * Figures that can't be had by adding up rows: a visit with three items would count three times if
 * the salesCount of its rows were summed.
 */
export interface BesideRows extends Pick<ReportSummary, 'salesCount' | 'itemCount' | 'travelRevenue'> {
  pendingSyncCount: number;
  failedSyncCount: number;
  /**
   * Amounts that belong to no row; left out, they count as zero.
   */
  withoutLines?: ReportLines['withoutLines'];
}

/** Kilometres count as revenue and, having no cost, as profit. */
export function summarizeRows(rows: readonly ReportItemRow[], beside: BesideRows): ReportSummary {
  // Taken out so that spreading the others below doesn't put it on the summary.
  const { withoutLines, ...others } = beside;
  const amounts = addUp(rows);
  const netRevenue = roundCents(amounts.netRevenue + others.travelRevenue);
  // Derived again so that travel is included: rows with 100 net and 60 cost plus 20 travel give
  // 120 net and 60 profit. The profits by type leave travel out and add up to 40 here.
  const grossProfit = roundCents(netRevenue - amounts.costAmount);
  const byType = splitByType(rows);
  const sumOf = (of: readonly ReportItemRow[], field: 'netRevenue' | 'grossProfit') =>
    sumAmounts(of.map((row) => row[field]));
  const countOf = (field: keyof CostCounts) => rows.reduce((total, row) => total + row[field], 0);
  // Order matters: the totals named after the two spreads replace the plain row sums of the same
  // name. The average ticket is 0 without sales, which avoids a division by zero.
  return {
    ...amounts,
    ...others,
    grossRevenue: roundCents(amounts.grossRevenue + others.travelRevenue),
    netRevenue,
    grossProfit,
    receivedAmount: roundCents(amounts.receivedAmount + (withoutLines?.receivedAmount ?? 0)),
    openReceivableAmount: roundCents(
      amounts.openReceivableAmount + (withoutLines?.openReceivableAmount ?? 0),
    ),
    unbilledAmount: roundCents(amounts.unbilledAmount + (withoutLines?.unbilledAmount ?? 0)),
    marginPercent: percentOf(grossProfit, netRevenue),
    markupPercent: percentOf(grossProfit, amounts.costAmount),
    averageTicket: others.salesCount > 0 ? roundCents(netRevenue / others.salesCount) : 0,
    productRevenue: sumOf(byType.product, 'netRevenue'),
    serviceRevenue: sumOf(byType.service, 'netRevenue'),
    examRevenue: sumOf(byType.exam, 'netRevenue'),
    productProfit: sumOf(byType.product, 'grossProfit'),
    serviceProfit: sumOf(byType.service, 'grossProfit'),
    examProfit: sumOf(byType.exam, 'grossProfit'),
    missingCostCount: countOf('missingCostCount'),
    belowCostCount: countOf('belowCostCount'),
    inventoryCostCount: countOf('inventoryCostCount'),
    snapshotCostCount: countOf('snapshotCostCount'),
    catalogCostFallbackCount: countOf('catalogCostFallbackCount'),
  };
}

/**
 * Takes metrics, rows or time points alike and returns just the amount fields, which is why
 * buildTimeSeries has to put the date back.
 */
function addUp(entries: readonly ReportAmounts[]): ReportAmounts {
  const sums: ReportAmounts = {
    grossRevenue: 0,
    discountAmount: 0,
    netRevenue: 0,
    costAmount: 0,
    estimatedCostAmount: 0,
    grossProfit: 0,
    receivedAmount: 0,
    openReceivableAmount: 0,
    unbilledAmount: 0,
  };
  for (const field of REPORT_AMOUNTS) sums[field] = sumAmounts(entries.map((entry) => entry[field]));
  return sums;
}
