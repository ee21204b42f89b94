/*
 * Compares what the clinic's screens, reports and papers show with what the test's own ledger adds
 * up to. The clinic shows amounts in whole money and the ledger keeps cents, so each pair goes
 * through findDifferences, which converts before it compares. findWrongFigures and
 * findWrongAccounts return one sentence for each mismatch, and an empty list means that both sides
 * agree. readPastMonths compares nothing itself: it hands back the figures of the closed months,
 * for a caller to hold against a later reading.
 */
import { isRootEncounter } from '@/encounters/domain/model/animal-group.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import { sumAvailableClientCredit, sumCreditsFromCharge } from '@/finance/model/client-credit-rules.ts';
import { summarizePayables } from '@/finance/model/payable-list.ts';
import { buildReceivableRows, computeReceivablesSummary } from '@/finance/model/receivable-list.ts';
import type { ReceivableRow } from '@/finance/model/receivable-row.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import { CurrentDebts } from '@/printing/use-cases/current-debts.ts';
import { PrintRecords } from '@/printing/use-cases/print-records.ts';
import { monthOfDate, monthPeriod } from '@/reports/model/day-keys.ts';
import { buildManagementReport } from '@/reports/model/management-report.ts';
import type { ReportPeriod } from '@/reports/model/report.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';
import type { ClinicMonth } from './clinic-month.ts';
import type { Ledger } from './ledger.ts';

/**
 * Reports are asked for this year alone. The ledger's cash is mostly summed without regard to the
 * year, so an entry dated outside it would show up as a difference.
 */
const YEAR = { startDate: '2026-01-01', endDate: '2026-12-31' };
/**
 * From 2026-01 to 2026-12. The padded zero makes the order of the texts that of the calendar, on
 * which readPastMonths relies when it compares them with <.
 */
const MONTHS = Array.from({ length: 12 }, (_, index) => `2026-${String(index + 1).padStart(2, '0')}`);

/**
 * The two amounts differ in unit: 12.5 shown agrees with 1250 cents.
 */
type Figure = [place: string, shown: number, cents: number];

/** Where a screen or a paper says something else than the ledger, once every visit is billed. */
export async function findWrongFigures(clinic: ClinicContainer, month: ClinicMonth): Promise<string[]> {
  const { stores } = clinic.foundation;
  const { ledger, kmRate: kmRatePerKm } = month;
  const listed = await listReceivables(clinic);
  // The rate goes in last, so that it holds whatever the records bring along. The visits further
  // down are totalled at the same one.
  const readReport = async (period: ReportPeriod) =>
    buildManagementReport({ ...(await clinic.managementReports.records.read(period)), kmRatePerKm });
  const { summary: report } = await readReport({ ...YEAR, basis: 'competence' });
  const { summary: byCash } = await readReport({ ...YEAR, basis: 'cash' });
  const printed = await listPrintedBills(clinic);
  const is = ledger.addUp();
  // The whole ledger's cash, without the entries that aren't a client's.
  const received = sumCash(ledger, ({ isOfClient }) => isOfClient);
  // Three of these places arrive at the open amount by different ways and must all meet the same
  // sum of the ledger. By cash, interest came in but is no revenue: of 1000 asked with 300 still
  // owed and 20 of interest, 680 remain.
  const wrong = findDifferences([
    ['receivables: total', sumMoney(listed.map(({ totalAmount }) => totalAmount)), is.asked],
    ['dashboard: open', (await clinic.dashboardReader.readDay()).pendingChargesTotal, is.owed],
    ['report: open', report.openReceivableAmount, is.owed],
    ['printed visits: open', sumMoney(printed.map(({ openAmount }) => openAmount)), is.owed],
    ['report: received', report.receivedAmount, received - is.paidForNothing],
    ['report: net revenue', report.netRevenue, is.revenue],
    ['report: billed to nobody', report.unbilledAmount, is.cancelled],
    ['report by cash: net revenue', byCash.netRevenue, is.asked - is.owed - is.interest],
  ]);
  const revenues: number[] = [];
  // Within this loop, month is a text such as 2026-03 and hides the parameter of that name. What
  // is needed of the parameter was taken out above.
  for (const month of MONTHS) {
    const { summary } = await readReport({ ...monthPeriod(month), basis: 'cash' });
    const cents = sumCash(ledger, ({ day, isOfClient }) => isOfClient && monthOfDate(day) === month);
    wrong.push(...findDifferences([[`report of ${month}: received`, summary.receivedAmount, cents]]));
    revenues.push(summary.netRevenue);
  }
  // Here the report is held against itself, not the ledger: a payment that two months count, or
  // none, makes the months differ from the year.
  if (sumMoney(revenues) !== byCash.netRevenue)
    wrong.push(`report by cash: ${byCash.netRevenue} of net revenue, by month ${revenues.join(' + ')}`);
  for (const [id, { clientId }] of ledger.visits) {
    const visit = await stores.encounters.getById(id);
    const items = await stores.encounterItems.listByEncounter(id);
    // Undefined where the ledger has no bill for the visit, which is then left alone. A bill of 0
    // is still compared.
    const cost = ledger.billedFor(id);
    // A visit that the ledger knows and the store doesn't counts as 0, so it is reported as soon
    // as it was billed for anything.
    const { total = 0 } = visit ? computeVisitTotals(visit, items, kmRatePerKm) : {};
    if (cost !== undefined && toCents(total) !== cost)
      wrong.push(`the list says that ${id} of ${clientId} cost ${total}, not ${fromCents(cost)}`);
  }
  return [...wrong, ...findPapersThatDontAddUp(printed), ...(await findWrongReceipts(clinic, listed))];
}

/** What came in and went out on each day, and what the clients owe whose visits nobody is correcting. */
export async function findWrongAccounts(clinic: ClinicContainer, month: ClinicMonth): Promise<string[]> {
  const { ledger, expenses } = month;
  const { stores } = clinic.foundation;
  const { cashBook } = buildManagementReport(
    await clinic.managementReports.records.read({ ...YEAR, basis: 'cash' }),
  );
  const figures: Figure[] = [];
  // The days of both sides, each once: money that only one of them knows about still gets its day
  // compared.
  for (const day of new Set([
    ...cashBook.entries.map(({ dateKey }) => dateKey),
    ...ledger.cash.map((entry) => entry.day),
  ])) {
    const entries = cashBook.entries.filter(({ dateKey }) => dateKey === day);
    const shown = sumMoney(entries.map(({ signedAmount }) => signedAmount));
    // Every entry of the day counts, in or out, so the ledger's amounts must bear the same signs
    // as the cash book's.
    figures.push([`cash book of ${day}`, shown, sumCash(ledger, (entry) => entry.day === day)]);
  }
  const today = todayLocalDate();
  // Just the month of today, as the dashboard and the receivables are expected to show it, not all
  // that was ever received.
  const receivedNow = sumCash(
    ledger,
    ({ day, isOfClient }) => isOfClient && monthOfDate(day) === monthOfDate(today),
  );
  const listed = await listReceivables(clinic);
  const payments = await clinic.financeiroUseCases.receivables.listPaymentsSince('');
  // In cents, like the ledger, since it is used as the expected side.
  const owedToSuppliers = [...expenses.values()].reduce((sum, { owed, paid }) => sum + owed - paid, 0);
  figures.push(
    ['dashboard: received', (await clinic.dashboardReader.readDay()).revenueThisMonth, receivedNow],
    ['receivables: received', computeReceivablesSummary(listed, payments).totalPaid, receivedNow],
    [
      'payables: open',
      summarizePayables(await stores.payableTitles.list(), new Date()).totalPending,
      owedToSuppliers,
    ],
  );
  for (const clientId of await month.listSettledClients()) {
    // Debt and credit are checked apart. Set off against each other, a client who owes 100 and has
    // 100 as credit would look like one with neither.
    const { owed, credit } = ledger.accountOf(clientId);
    const open = listed.filter((row) => row.clientId === clientId).map(({ remaining }) => remaining);
    const credits = sumAvailableClientCredit(await stores.clientCredits.listByClient(clientId));
    figures.push([`${clientId} owes`, sumMoney(open), owed], [`${clientId} has as credit`, credits, credit]);
  }
  return findDifferences(figures);
}

/** What the accountant has on paper by now, by cash: no later payment may change it. */
export async function readPastMonths(clinic: ClinicContainer) {
  // The current month stays out because it can still change. In March this leaves January and
  // February, and in January nothing.
  const past = MONTHS.filter((month) => month < monthOfDate(todayLocalDate()));
  const reports = past.map(async (month) =>
    buildManagementReport(
      await clinic.managementReports.records.read({ ...monthPeriod(month), basis: 'cash' }),
    ),
  );
  // The reports are read side by side but come back in the order of the months, so two readings
  // can be compared place by place.
  return (await Promise.all(reports)).map(({ summary, cashBook }) => {
    const { grossRevenue, discountAmount, netRevenue, receivedAmount } = summary;
    return { grossRevenue, discountAmount, netRevenue, receivedAmount, ...cashBook.summary };
  });
}

function findDifferences(
  figures: readonly (readonly [place: string, shown: number, cents: number])[],
): string[] {
  // A difference reads like "report: open: 12.5, not 13", both in whole money.
  return figures
    .filter(([, shown, cents]) => toCents(shown) !== cents)
    .map(([place, shown, cents]) => `${place}: ${shown}, not ${fromCents(cents)}`);
}

/**
 * Adds whole cents, so nothing needs rounding. 0 where no entry counts.
 */
function sumCash({ cash }: Ledger, isCounted: (entry: Ledger['cash'][number]) => boolean): number {
  return cash.filter(isCounted).reduce((sum, { amount }) => sum + amount, 0);
}

async function listReceivables(clinic: ClinicContainer) {
  const rows: ReceivableRow[] = [];
  // Every page is gathered before the rows are built, for the callers' totals cover the whole
  // list.
  for await (const page of clinic.financeiroUseCases.receivables.pages()) rows.push(...page);
  return buildReceivableRows(rows, todayLocalDate());
}

async function listPrintedBills({ foundation: { stores } }: ClinicContainer) {
  const debts = new CurrentDebts(stores, new PrintRecords(stores, () => null));
  const visits = (await stores.encounters.list()).filter(isRootEncounter);
  const printed = await Promise.all(visits.map((visit) => debts.withCurrentDebt(visit)));
  // A visit without a bill has null here. It drops out, and the sums can read each bill without
  // asking.
  return printed.map(({ financialSnapshot }) => financialSnapshot).filter((bill) => bill !== null);
}

/** What a visit cost is what came in, what is open and what was let off, less the interest. */
function findPapersThatDontAddUp(printed: Awaited<ReturnType<typeof listPrintedBills>>): string[] {
  return printed.flatMap((bill) => {
    const { totalAmount, amountReceivedNow, amountReceivedLater = 0, openAmount, ownerSplit } = bill;
    // A part that a bill doesn't name counts as 0.
    const { batchDiscount = 0, settlementDiscount = 0, settlementInterest = 0 } = bill;
    // Interest is taken off because it came in on top of the price: 70 received and 35 let off,
    // less 5 of interest, explain a visit of 100.
    const named = sumMoney([
      ...[amountReceivedNow, amountReceivedLater, openAmount],
      ...[batchDiscount, settlementDiscount, -settlementInterest],
    ]);
    // Bills of early versions don't say what they came to, and nobody pays the share of an owner that was cancelled.
    const isRight = named === totalAmount || totalAmount === 0 || (ownerSplit && named < totalAmount);
    // A split bill may explain less than its total, but one that explains more is still wrong.
    return isRight ? [] : [`a paper explains ${named} of ${totalAmount}: ${JSON.stringify(bill)}`];
  });
}

/** The payments on a receipt add up to what it says was received. */
async function findWrongReceipts(clinic: ClinicContainer, rows: readonly ReceivableRow[]) {
  const wrong: string[] = [];
  for (const { id, paidAmount } of rows) {
    const detail = await clinic.financeiroUseCases.receivables.loadDetail(id);
    // What was paid beyond the charge became credit: 120 paid for a charge of 100 stand as 100
    // paid and 20 of credit, and the receipt must list 120.
    const received = sumMoney([paidAmount, sumCreditsFromCharge(detail?.clientCredits ?? [], id)]);
    const payments = sumMoney(listEffectivePayments(detail?.payments ?? []).map(({ amount }) => amount));
    if (received !== payments) wrong.push(`receipt of ${id} lists ${payments} for ${received}`);
  }
  return wrong;
}
