/*
 * Holds the report that is read by ranges against figures gained another way. One test fills a
 * year with clients and batch bills and expects the same report as from all records. Two small
 * ones pin down bills that can be reached by a single link, a reopened visit or a granted credit.
 * The last lets the reception work and compares the cash book's closing balance with the effective
 * payments. All of them go through readByRanges, which adds the opening balance that the reader
 * leaves out.
 */
import { loadClinic } from '@tests/support/clinic/load-clinic.ts';
import { SeededRandom } from '@tests/support/clinic/random.ts';
import { Reception } from '@tests/support/clinic/reception.ts';
import { drawSeed } from '@tests/support/clinic/seeds.ts';
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { aCharge, anEncounter, anEncounterItem, aPayment } from '@tests/support/records.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';
import { normalizeBatchClose } from '@/finance/model/batch-close.ts';
import { createEncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { balanceOfCharge } from '@/finance/model/charge-balance.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { createClientCredit } from '@/finance/model/receivables.ts';
import { toLocalDateString } from '@/lib/dates.ts';
import { groupBy } from '@/lib/group-by.ts';
import { roundMoney, sumMoney } from '@/lib/money.ts';
import { getDatabase } from '@/store/database.ts';
import { openCashBookWith, sumSettledBefore } from '../model/cash-book.ts';
import { monthPeriod } from '../model/day-keys.ts';
import { buildManagementReport } from '../model/management-report.ts';
import { type Receipt, sumReceivedBefore } from '../model/receipt.ts';
import type { ManagementReport, ReportPeriod, ReportRecords } from '../model/report.ts';

const DAY_MS = 86_400_000;
/**
 * Both reports of a comparison get this same fixed time, so the clock can't make them differ.
 */
const now = () => TEST_NOW;

/** As the screen makes it: of the period's records, with the balance of all earlier receipts. */
async function readByRanges({ managementReports }: ClinicContainer, period: ReportPeriod) {
  const records = await managementReports.records.read(period);
  const receipts: Receipt[] = [];
  for await (const page of managementReports.receipts.pages()) receipts.push(...page);
  // What came in before the period less what was paid out before it. Without this the cash book
  // would start at zero and its closing balance would miss all earlier money.
  const opening =
    sumReceivedBefore(receipts, period.startDate) -
    sumSettledBefore(records.payableTitles ?? [], period.startDate);
  const report = buildManagementReport({ ...records, kmRatePerKm: 2, now });
  return { ...report, cashBook: openCashBookWith(opening, report.cashBook.entries) };
}

/**
 * The period is left to the caller, so one reading serves every round. The rate per kilometre must
 * equal the one in readByRanges, or the reports differ for that reason alone.
 */
async function readEverything(clinic: ClinicContainer): Promise<Omit<ReportRecords, 'period'>> {
  // The stored charges are replaced by the settled ones, as the reader does with its own. Compared
  // raw, they could differ in what is paid.
  const charges = await clinic.financeiroUseCases.receivables.readRecords(await clinic.charges.list());
  return {
    encounters: await clinic.encounters.list(),
    encounterItems: await clinic.encounterItems.list(),
    charges: charges.map((records) => balanceOfCharge(records).charge),
    payments: await clinic.payments.list(),
    clientCredits: await clinic.clientCredits.list(),
    products: await clinic.products.list(),
    services: await clinic.serviceRecords.list(),
    exams: await clinic.exams.list(),
    payableTitles: await clinic.payableTitles.list(),
    inventoryMovements: await clinic.inventoryMovements.list(),
    kmRatePerKm: 2,
  };
}

/**
 * The two reports are built from different amounts of records, so the summary of their sources
 * stays out of the comparison.
 */
function comparable({ sourceSummary: _read, ...report }: ManagementReport) {
  return report;
}

/** Bills some clients for three of their visits at once, which lie weeks apart, and takes money on two days. */
async function closeInBatches(clinic: ClinicContainer, random: SeededRandom): Promise<void> {
  const visits = groupBy(await clinic.encounters.list(), ({ clientId }) => clientId);
  for (const [clientId, ofClient] of visits) {
    // Visits without a financial snapshot are passed over, and a client with fewer than three
    // others gets a smaller batch.
    const batch = ofClient.filter(({ financialSnapshot }) => financialSnapshot).slice(0, 3);
    const id = `batch_${clientId}`;
    const own = await clinic.charges.listByEncounters(batch.map((visit) => visit.id));
    // A tenth is taken off, so the batch's total differs from the sum of its visits and has to be
    // spread over them: three bills of 100 become one of 270.
    const total = roundMoney(own.reduce((sum, { totalAmount }) => sum + totalAmount, 0) * 0.9);
    // The single bills are cancelled, since the batch's bill takes their place and the visits
    // would otherwise be billed twice.
    await clinic.charges.saveMany(own.map((charge) => ({ ...charge, status: 'cancelled' })));
    await clinic.charges.upsert(aCharge({ id, clientId, batchCloseId: id, total, paidAmount: total }));
    // This record names all visits of the batch. From one visit in the period the reader gets to
    // the bill, from there to this record, and so to the visits outside the period.
    await clinic.batchCloses.upsert(
      normalizeBatchClose({ id, clientId, chargeId: id, encounterIds: batch.map((visit) => visit.id) }),
    );
    // Each visit now points to the batch's bill. That is the link by which the reader finds it, as
    // the bill is stored under the batch's id and not under the visits' former bills.
    await clinic.encounters.saveMany(
      batch.map((visit) => ({
        ...visit,
        status: 'batch_finalized',
        financialSnapshot: {
          ...createEncounterFinancialSnapshot(clientId, '', 'batch_finalize'),
          chargeId: id,
        },
      })),
    );
    // The first visit brings no payment, so a batch of three is paid in two halves, 135 each of
    // 270, and a batch of one not at all. Each half comes zero to nine days after its visit and
    // may fall into another period.
    await clinic.payments.saveMany(
      batch.slice(1).map(({ encounterDate }) =>
        aPayment({
          chargeId: id,
          amount: roundMoney(total / 2),
          receivedAt: new Date(Date.parse(encounterDate) + random.between(0, 9) * DAY_MS).toISOString(),
        }),
      ),
    );
  }
}

it('reads of a year what a period needs, and comes to the same as with all records', async () => {
  const seed = drawSeed();
  const clinic = await openTestClinic();
  await loadClinic(getDatabase(), { clients: 40, years: 1, seed, today: new Date(TEST_NOW) });
  const random = new SeededRandom(seed);
  await closeInBatches(clinic, random);
  // Read once, after the batches are stored, because the rounds below change nothing.
  const everything = await readEverything(clinic);
  // Half of the twelve rounds go by competence and half by cash, which start from different
  // records: the visits of the days, or the payments and credits of the days.
  for (let round = 0; round < 12; round += 1) {
    // Periods begin up to 360 days back and last up to 40 days more, so some cross a month's end
    // and some may reach past today.
    const start = Date.parse(TEST_NOW) - random.between(0, 360) * DAY_MS;
    const period: ReportPeriod = {
      startDate: toLocalDateString(new Date(start)),
      endDate: toLocalDateString(new Date(start + random.between(0, 40) * DAY_MS)),
      basis: round % 2 === 0 ? 'competence' : 'cash',
    };
    const whole = buildManagementReport({ ...everything, period, now });
    const told = `seed ${seed}, ${JSON.stringify(period)}`;
    expect(comparable(await readByRanges(clinic, period)), told).toEqual(comparable(whole));
  }
});

it('finds the bill of a batch whose only visit is being corrected', async () => {
  const clinic = await openTestClinic();
  const reopenedFinancialContext = { previousChargeId: 'charge' };
  await clinic.encounters.upsert(anEncounter({ id: 'visit', raw: { reopenedFinancialContext } }));
  await clinic.encounterItems.upsert(anEncounterItem({ encounterId: 'visit' }));
  // No batch record is stored under this id, so the visit's previous charge is the link under
  // test. An open amount of 70 beside 30 paid shows that the bill was found, and zero unbilled
  // that the visit isn't taken for work without one.
  await clinic.charges.upsert(aCharge({ id: 'charge', batchCloseId: 'batch', paidAmount: 30 }));
  const { summary } = await readByRanges(clinic, { ...monthPeriod('2026-03'), basis: 'competence' });
  expect(summary).toMatchObject({ openReceivableAmount: 70, unbilledAmount: 0 });
});

it('finds by cash the bill that lost money to a credit, in a month without payments', async () => {
  const clinic = await openTestClinic();
  await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
  await clinic.encounterItems.upsert(anEncounterItem({ encounterId: 'visit' }));
  // Corrected down in February, and up again since.
  await clinic.charges.upsert(aCharge({ id: 'charge', encounterId: 'visit' }));
  await clinic.payments.upsert(aPayment({ receivedAt: '2026-01-20T12:00:00.000Z' }));
  const from = {
    clientId: 'client_ana',
    clientName: 'Ana',
    originChargeId: 'charge',
    originEncounterId: 'visit',
  };
  // The credit is February's one trace of this bill: the payment lies in January. The reader has
  // to get from the credit to its origin charge, and from there to the visit.
  await clinic.clientCredits.upsert(
    createClientCredit({ ...from, id: 'credit', amount: 30, reason: '', now: '2026-02-10T12:00:00.000Z' }),
  );
  const revenueOf = async (month: string) =>
    (await readByRanges(clinic, { ...monthPeriod(month), basis: 'cash' })).summary.netRevenue;
  // January keeps the full 100 although 30 of it was turned into credit later. The loss belongs to
  // the month of the credit.
  expect([await revenueOf('2026-01'), await revenueOf('2026-02')]).toEqual([100, -30]);
});

const SEEDS = Array.from({ length: 8 }, drawSeed);

it.each(SEEDS)('has in its cash book the money that was received and not returned, seed %i', async (seed) => {
  const clinic = await openTestClinic();
  const random = new SeededRandom(seed);
  const reception = new Reception(clinic, random);
  // Steps of up to 48 hours can add up to 80 days, so payments and returns may lie in different
  // months.
  for (let step = 0; step < 40; step += 1) {
    await reception.step();
    vi.setSystemTime(Date.now() + random.between(1, 48) * 3_600_000);
  }
  await reception.billReopenedVisits();
  // Spent credit is left out, as that money was already counted when it first came in.
  const received = listEffectivePayments(await clinic.payments.list()).filter(
    ({ method }) => method !== 'client_credit',
  );
  // Starts after the first steps, so their money has to arrive through the opening balance, and
  // ends long after the last step. The closing balance therefore covers all that was received.
  const period: ReportPeriod = { startDate: '2026-03-20', endDate: '2026-12-31', basis: 'cash' };
  const { cashBook } = await readByRanges(clinic, period);
  expect(cashBook.summary.closingBalance, [seed, ...reception.told].join('\n')).toBe(
    sumMoney(received.map(({ amount }) => amount)),
  );
});
