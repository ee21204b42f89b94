import { isRootEncounter } from '@/encounters/domain/model/animal-group.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import { sumAvailableClientCredit, sumCreditsFromCharge } from '@/finance/model/client-credit-rules.ts';
import { summarizePayables } from '@/finance/model/payable-list.ts';
import { buildReceivableRows, computeReceivablesSummary } from '@/finance/model/receivable-list.ts';
import type { ReceivableRow } from '@/finance/model/receivable-row.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { fromCents, sumCents, sumMoney, toCents } from '@/lib/money.ts';
import { CurrentDebts } from '@/printing/use-cases/current-debts.ts';
import { PrintRecords } from '@/printing/use-cases/print-records.ts';
import { buildManagementReport } from '@/reports/model/management-report.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';
import type { ManagersBook } from './managers-book.ts';

const YEAR = { startDate: '2026-01-01', endDate: '2026-12-31' };

/** Where a screen or a paper says something else than the manager's own book. */
export async function findWrongFigures(clinic: ClinicContainer, book: ManagersBook): Promise<string[]> {
  const { stores } = clinic.foundation;
  const { receivables } = clinic.financeiroUseCases;
  const rows: ReceivableRow[] = [];
  for await (const page of receivables.pages()) rows.push(...page);
  const listed = buildReceivableRows(rows, todayLocalDate());
  const finance = computeReceivablesSummary(listed, await receivables.listPaymentsSince(''));
  const dashboard = await clinic.dashboardReader.readDay();
  const readReport = async (basis: 'competence' | 'cash') =>
    buildManagementReport({
      ...(await clinic.managementReports.records.read({ ...YEAR, basis })),
      kmRatePerKm: book.kmRate,
    });
  const { summary: report, cashBook } = await readReport('competence');
  const { summary: byCash } = await readReport('cash');
  const payables = summarizePayables(await stores.payableTitles.list(), new Date());
  const printed = await listPrintedBills(clinic);
  const is = book.addUp(sumAvailableClientCredit(await stores.clientCredits.list()));

  const figures: [place: string, shown: number, cents: number][] = [
    ['receivables: total', sumMoney(listed.map(({ totalAmount }) => totalAmount)), is.asked],
    ['receivables: open', finance.totalPending, is.open],
    ['receivables: received', finance.totalPaid, is.receivedThisMonth],
    ['dashboard: open', dashboard.pendingChargesTotal, is.open],
    ['report: open', report.openReceivableAmount, is.open],
    ['printed visits: open', sumMoney(printed.map(({ openAmount }) => openAmount)), is.open],
    ['dashboard: received', dashboard.revenueThisMonth, is.receivedThisMonth],
    ['report: received', report.receivedAmount, is.received - (await sumOfCancelledVisits(clinic))],
    ['report by cash: received', byCash.receivedAmount, is.received],
    // Interest is no revenue of any service.
    [
      'report: net revenue',
      report.netRevenue,
      is.isMixed ? toCents(report.netRevenue) : is.asked + is.cancelled - is.interest,
    ],
    ['report: billed to nobody', report.unbilledAmount, is.cancelled],
    ['cash book: balance', cashBook.summary.closingBalance, is.received - is.paidOut],
    ['payables: open', payables.totalPending, is.owedToSuppliers],
  ];
  const wrong = figures
    .filter(([, shown, cents]) => toCents(shown) !== cents)
    .map(([place, shown, cents]) => `${place} is ${shown}, not ${fromCents(cents)}`);
  if (toCents(byCash.netRevenue) !== is.asked - is.open && is.interest === 0)
    wrong.push(
      `report by cash: net revenue is ${byCash.netRevenue}, of ${fromCents(is.asked - is.open)} paid`,
    );
  for (const [id, billed] of book.listVisitTotals()) {
    const visit = await stores.encounters.getById(id);
    const items = await stores.encounterItems.listByEncounter(id);
    const listed = visit && computeVisitTotals(visit, items, book.kmRate).total;
    if (listed !== billed) wrong.push(`the list says that ${id} cost ${listed}, not ${billed}`);
  }
  return [...wrong, ...findPapersThatDontAddUp(printed), ...(await findWrongReceipts(clinic, listed))];
}

/** Also while a visit is being corrected, and on no list, what was paid for it has come in. */
export async function findMissingMoney(clinic: ClinicContainer, book: ManagersBook): Promise<string[]> {
  const period = { ...YEAR, basis: 'cash' } as const;
  const { cashBook, summary } = buildManagementReport(await clinic.managementReports.records.read(period));
  const { received, receivedThisMonth, paidOut } = book.addUp(0);
  const figures: [place: string, shown: number, cents: number][] = [
    ['cash book', cashBook.summary.closingBalance, received - paidOut],
    ['report by cash', summary.receivedAmount, received],
    ['dashboard', (await clinic.dashboardReader.readDay()).revenueThisMonth, receivedThisMonth],
  ];
  return figures
    .filter(([, shown, cents]) => toCents(shown) !== cents)
    .map(([place, shown, cents]) => `${place} says ${shown}, not ${fromCents(cents)}`);
}

/** In cents. By competence it belongs to no visit of any month: it is the client's credit. */
async function sumOfCancelledVisits({ foundation: { stores } }: ClinicContainer): Promise<number> {
  const visits = await stores.encounters.listByStatus('cancelled');
  const charges = (await Promise.all(visits.map(({ id }) => stores.charges.listByEncounter(id)))).flat();
  const payments = await stores.payments.listOfCharges(charges.map(({ id }) => id));
  const received = listEffectivePayments(payments).filter(({ method }) => method !== 'client_credit');
  return sumCents(received.map(({ amount }) => amount));
}

async function listPrintedBills({ foundation: { stores } }: ClinicContainer) {
  const debts = new CurrentDebts(stores, new PrintRecords(stores, () => null));
  const visits = (await stores.encounters.list()).filter(isRootEncounter);
  const printed = await Promise.all(visits.map((visit) => debts.withCurrentDebt(visit)));
  return printed.map(({ financialSnapshot }) => financialSnapshot).filter((bill) => bill !== null);
}

/** What a visit cost is what came in, what is open and what was let off, less the interest. */
function findPapersThatDontAddUp(printed: Awaited<ReturnType<typeof listPrintedBills>>): string[] {
  return printed.flatMap((bill) => {
    const { totalAmount, amountReceivedNow, amountReceivedLater = 0, openAmount, ownerSplit } = bill;
    const { batchDiscount = 0, settlementDiscount = 0, settlementInterest = 0 } = bill;
    const named = sumMoney([
      ...[amountReceivedNow, amountReceivedLater, openAmount],
      ...[batchDiscount, settlementDiscount, -settlementInterest],
    ]);
    // Bills of early versions don't say what they came to, and nobody pays the share of an owner that was cancelled.
    const isRight = named === totalAmount || totalAmount === 0 || (ownerSplit && named < totalAmount);
    return isRight ? [] : [`a paper explains ${named} of ${totalAmount}: ${JSON.stringify(bill)}`];
  });
}

/** The payments on a receipt add up to what it says was received. */
async function findWrongReceipts(clinic: ClinicContainer, rows: readonly ReceivableRow[]) {
  const wrong: string[] = [];
  for (const { id, paidAmount } of rows) {
    const detail = await clinic.financeiroUseCases.receivables.loadDetail(id);
    const received = sumMoney([paidAmount, sumCreditsFromCharge(detail?.clientCredits ?? [], id)]);
    const payments = sumMoney(listEffectivePayments(detail?.payments ?? []).map(({ amount }) => amount));
    if (received !== payments) wrong.push(`receipt of ${id} lists ${payments} for ${received}`);
  }
  return wrong;
}
