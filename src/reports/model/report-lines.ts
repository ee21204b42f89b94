import { positiveOrZero } from '@/catalog/model/quantity.ts';
import { isChildEncounter } from '@/encounters/domain/model/animal-group.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import { groupBy } from '@/lib/group-by.ts';
import { isOneOf } from '@/lib/values.ts';
import { roundCents, sumAmounts } from './amounts.ts';
import { type Bill, findBills, type SettledPart, sumReceivedAside } from './bills.ts';
import { createProductCanonicalizer, type ItemIdentity, resolveItemIdentity } from './canonical-products.ts';
import { competenceDateOf } from './competence.ts';
import { dayKeyOf, isWithin } from './day-keys.ts';
import {
  buildInventoryCostTraces,
  type CostSource,
  type ItemCostResolution,
  resolveItemUnitCost,
} from './item-costs.ts';
import type { ReportAmounts, ReportPeriod, ReportRecords } from './report.ts';
import { spreadCents } from './spread-cents.ts';

/** Quotes and cancelled visits never count. */
export const REPORT_ENCOUNTER_STATUSES = [
  'in_progress',
  'completed',
  'batch_pending',
  'batch_finalized',
] as const;

/** One line of a visit as the report counts it. */
export interface ReportItemMetric extends ReportAmounts {
  encounter: Encounter;
  item: EncounterItem;
  itemIdentity: ItemIdentity;
  dateKey: string;
  /** 1, or by cash the part of its bill that was paid in the period. Below 0 where money of an earlier one went back. */
  factor: number;
  missingCost: boolean;
  belowCost: boolean;
  costSource: CostSource;
}

export interface ReportLines {
  metrics: ReportItemMetric[];
  travelRevenue: number;
  /** Money of visits that have nothing but kilometres, or free lines, or are being corrected: no line can carry it. */
  withoutLines: Pick<ReportAmounts, 'receivedAmount' | 'openReceivableAmount' | 'unbilledAmount'>;
}

interface CountedVisit {
  encounter: Encounter;
  dateKey: string;
  items: readonly EncounterItem[];
  bill: Bill | undefined;
  travelAmount: number;
}

interface PricedLine {
  visit: CountedVisit;
  item: EncounterItem;
  gross: number;
  /** Less all discounts. */
  net: number;
}

export function buildReportLines(records: ReportRecords): ReportLines {
  const costOf = readCosts(records);
  const visits = listCountedVisits(records);
  const groups = groupBy(visits, ({ bill, encounter }) => bill?.key ?? `encounter:${encounter.id}`);
  const billed = [...groups.values()].map((group) => measureBill(group, records.period, costOf));
  const sumOf = (field: keyof ReportLines['withoutLines']) =>
    sumAmounts(billed.map(({ withoutLines }) => withoutLines[field]));
  return {
    metrics: billed.flatMap(({ metrics }) => metrics),
    travelRevenue: sumAmounts(billed.map(({ travelRevenue }) => travelRevenue)),
    withoutLines: {
      receivedAmount: sumAmounts([sumOf('receivedAmount'), sumReceivedAside(records)]),
      openReceivableAmount: sumOf('openReceivableAmount'),
      unbilledAmount: sumOf('unbilledAmount'),
    },
  };
}

const NONE: SettledPart = { paid: 0, settled: 0 };
const WHOLE: SettledPart = { paid: 1, settled: 1 };

const NOTHING: ReportLines = {
  metrics: [],
  travelRevenue: 0,
  withoutLines: { receivedAmount: 0, openReceivableAmount: 0, unbilledAmount: 0 },
};

/** All visits of one bill: money and discounts are shared by the whole of it, whatever the period shows. */
function measureBill(visits: readonly CountedVisit[], period: ReportPeriod, costOf: CostReader): ReportLines {
  const bill = visits[0]?.bill;
  const isByCash = period.basis === 'cash';
  const [before, byEnd] = isByCash ? [bill?.before ?? NONE, bill?.byEnd ?? NONE] : [NONE, WHOLE];
  const factor = byEnd.settled - before.settled;
  // By cash the day of a visit plays no part.
  const isCounted = ({ dateKey }: CountedVisit) =>
    isByCash ? factor !== 0 || byEnd.paid !== before.paid : isWithin(dateKey, period);
  if (!visits.some(isCounted)) {
    // By cash, what came in for a bill that was settled before: it became the client's credit.
    const receivedAmount = isByCash ? (bill?.received ?? 0) : 0;
    return { ...NOTHING, withoutLines: { ...NOTHING.withoutLines, receivedAmount } };
  }

  const lines = priceLines(visits, bill);
  const nets = lines.map(({ net }) => net);
  const received = spreadCents(bill?.received ?? 0, nets);
  const open = spreadCents(bill?.openAmount ?? 0, nets);
  const cancelledAmount = isByCash ? 0 : (bill?.cancelledAmount ?? 0);
  const unbilled = spreadCents(cancelledAmount, nets);
  const travel = limitTravel(visits, bill);
  const worth = sumAmounts([...nets, ...travel]);
  // Nobody has paid yet what a correction adds to visits whose bill still stands.
  const charged = isByCash && bill && worth > bill.total ? bill.total / worth : 1;
  const countedTravel = sumAmounts(
    visits.map((visit, index) => (isCounted(visit) ? (travel[index] ?? 0) : 0)),
  );
  // Less what had been settled before: so months add up to their year, also where money went back.
  const partsOf = (read: (part: SettledPart) => readonly number[]) => {
    const [earlier = [], all = []] = [before, byEnd].map(({ paid, settled }) =>
      read({ paid: paid * charged, settled: settled * charged }),
    );
    return all.map((amount, index) => roundCents(amount - (earlier[index] ?? 0)));
  };
  const partOf = (amount: number) => sumAmounts(partsOf(({ settled }) => [roundCents(amount * settled)]));
  const [travelRevenue = 0, ...netRevenues] = partsOf((part) => shareMoney(part, countedTravel, nets));
  const [, ...settledNets] = partsOf(({ settled }) =>
    shareMoney({ paid: settled, settled }, countedTravel, nets),
  );
  const metrics = lines.map((line, index) => {
    const { visit, item, gross, net } = line;
    const cost = costOf(item);
    const netRevenue = netRevenues[index] ?? 0;
    const letOff = (settledNets[index] ?? 0) - netRevenue;
    const discountAmount = roundCents(partOf(gross - net) + letOff);
    const costAmount = partOf(cost.amount * positiveOrZero(item.quantity));
    return {
      encounter: visit.encounter,
      item,
      itemIdentity: cost.identity,
      dateKey: visit.dateKey,
      factor: factor * charged,
      grossRevenue: roundCents(netRevenue + discountAmount),
      discountAmount,
      netRevenue,
      costAmount,
      estimatedCostAmount: cost.source === 'catalog' ? costAmount : 0,
      grossProfit: roundCents(netRevenue - costAmount),
      receivedAmount: received[index] ?? 0,
      openReceivableAmount: open[index] ?? 0,
      unbilledAmount: bill ? (unbilled[index] ?? 0) : netRevenue,
      missingCost: cost.source === 'none',
      belowCost: netRevenue > 0 && costAmount > netRevenue,
      costSource: cost.source,
      isShown: isCounted(visit),
    };
  });
  const isCarriedByLines = nets.some((net) => net > 0) || !visits.slice(0, 1).some(isCounted);
  const unbilledTravel = isCarriedByLines ? 0 : cancelledAmount;
  return {
    metrics: metrics.filter(({ isShown }) => isShown),
    travelRevenue,
    withoutLines: {
      receivedAmount: isCarriedByLines ? 0 : (bill?.received ?? 0),
      openReceivableAmount: isCarriedByLines ? 0 : (bill?.openAmount ?? 0),
      unbilledAmount: bill ? unbilledTravel : travelRevenue,
    },
  };
}

/** What was paid, for the road and by line. A payment's discount comes off the lines, as one of the bill does. */
function shareMoney({ paid, settled }: SettledPart, travel: number, nets: readonly number[]): number[] {
  const worth = sumAmounts(nets);
  const money = roundCents((travel + worth) * paid);
  const forTravel = Math.min(roundCents(travel * settled), money);
  const forLines = worth > 0 ? (money - forTravel) / worth : 0;
  return [forTravel, ...takeParts(nets, (amount) => roundCents(amount * forLines))];
}

/** Parts of the running total: rounded each by itself, they wouldn't add up to what was paid. */
function takeParts(amounts: readonly number[], partOf: (amount: number) => number): number[] {
  let total = 0;
  return amounts.map((amount) => {
    const before = partOf(total);
    total += amount;
    return roundCents(partOf(total) - before);
  });
}

function listCountedVisits(records: ReportRecords): CountedVisit[] {
  const { encounters, encounterItems, period, kmRatePerKm = 0 } = records;
  const itemsOf = groupBy(
    encounterItems.filter(({ deletedAt }) => !deletedAt),
    (item) => item.encounterId,
  );
  const billOf = findBills(records, period);
  return encounters
    .filter(({ deletedAt }) => !deletedAt)
    .flatMap((encounter): CountedVisit[] => {
      const { status } = encounter;
      const bill = billOf(encounter);
      const visit = { encounter, dateKey: dayKeyOf(competenceDateOf(encounter)), bill };
      if (isOneOf(REPORT_ENCOUNTER_STATUSES, status)) {
        const items = itemsOf.get(encounter.id) ?? [];
        return [{ ...visit, items, travelAmount: travelAmountOf(encounter, items, kmRatePerKm) }];
      }
      // Its money came in all the same, and is the client's credit.
      const keepsMoney = status === 'cancelled' && period.basis === 'cash' && bill !== undefined;
      return keepsMoney ? [{ ...visit, items: [], travelAmount: 0 }] : [];
    })
    .filter(({ dateKey }) => dateKey !== '');
}

/** The way to a shared visit is charged once, on its master. */
function travelAmountOf(encounter: Encounter, items: readonly EncounterItem[], companyRate: number): number {
  return isChildEncounter(encounter) ? 0 : computeVisitTotals(encounter, items, companyRate).kmCharge;
}

/** A discount of more than the goods comes off the road: a bill brings no more than its total. */
function limitTravel(visits: readonly CountedVisit[], bill: Bill | undefined): readonly number[] {
  const amounts = visits.map(({ travelAmount }) => travelAmount);
  const isWithinBill = !bill?.total || sumAmounts(amounts) <= bill.total;
  return isWithinBill ? amounts : spreadCents(bill.total, amounts);
}

function priceLines(visits: readonly CountedVisit[], bill: Bill | undefined): readonly PricedLine[] {
  const lines = visits.flatMap((visit) => {
    const own = visit.items.map((item) => priceItem(visit, item));
    // A visit's own charge holds its discount already; a batch's charge holds only that of the batch.
    return !bill || bill.isBatch ? takeOff(ownDiscountOf(visit.encounter, sumNets(own)), own) : own;
  });
  if (!bill) return lines;
  const travel = sumAmounts(visits.map(({ travelAmount }) => travelAmount));
  const discounted = takeOff(discountOf(bill, sumNets(lines) + travel), lines);
  // Charges that earlier versions billed anew hold an old net amount: of those only the total can tell.
  return matchBill(discounted, [roundCents(bill.billed - travel), roundCents(bill.total - travel)]);
}

/** A visit adds its lines up before it rounds: the last one takes the cents by which they would miss its bill. */
function matchBill(lines: readonly PricedLine[], billed: readonly number[]): readonly PricedLine[] {
  const missed = billed.map((amount) => roundCents(amount - sumNets(lines)));
  const odd = missed.find((cents) => Math.abs(cents) <= roundCents(lines.length / 100)) ?? 0;
  const last = lines.findLast(({ net }) => net + odd > 0);
  if (!last || odd === 0) return lines;
  const settled = { ...last, gross: roundCents(last.gross + odd), net: roundCents(last.net + odd) };
  return lines.map((line) => (line === last ? settled : line));
}

function priceItem(visit: CountedVisit, item: EncounterItem): PricedLine {
  const gross = roundCents(positiveOrZero(item.unitPrice) * positiveOrZero(item.quantity));
  const net = Math.max(0, roundCents(gross - positiveOrZero(item.discountAmount)));
  return { visit, item, gross, net };
}

function ownDiscountOf({ discountAmount, discountType }: Encounter, base: number): number {
  const given = positiveOrZero(discountAmount);
  return discountType === 'percent' ? (base * given) / 100 : given;
}

/**
 * With what was let off when the bill was settled. Charges that earlier versions billed anew hold an old net amount:
 * such a "discount" would leave less than is charged.
 */
function discountOf({ discount, netAboveTotal, billed }: Bill, asked: number): number {
  return discount + Math.min(netAboveTotal, Math.max(0, roundCents(asked - discount - billed)));
}

function takeOff(discount: number, lines: readonly PricedLine[]): PricedLine[] {
  const nets = lines.map(({ net }) => net);
  const shares = spreadCents(roundCents(Math.min(discount, sumNets(lines))), nets);
  return lines.map((line, index) => ({
    ...line,
    net: Math.max(0, roundCents(line.net - (shares[index] ?? 0))),
  }));
}

function sumNets(lines: readonly PricedLine[]): number {
  return sumAmounts(lines.map(({ net }) => net));
}

type CostReader = (item: EncounterItem) => ItemCostResolution & { identity: ItemIdentity };

function readCosts(records: ReportRecords): CostReader {
  const products = new Map(records.products.map((product) => [product.id, product]));
  const exams = new Map(records.exams.map((exam) => [exam.id, exam]));
  const canonicalizer = createProductCanonicalizer(records.products);
  const inventoryCostTraces = buildInventoryCostTraces(records.inventoryMovements ?? [], products);
  return (item) => {
    const identity = resolveItemIdentity(item, canonicalizer);
    const evidence = { item, product: identity.product, inventoryCostTraces, products, exams };
    return { identity, ...resolveItemUnitCost(evidence) };
  };
}
