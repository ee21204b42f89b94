/*
 * Checks the dashboard reader from two sides. The seeded test lets a simulated reception work
 * through forty steps, then reads the same clinic through the receivables and through the
 * dashboard and expects equal debts and sums. The other two store hand-made records with awkward
 * dates, a replaced bill and client credit, and state the expected figures outright. Each test
 * opens its own clinic, and the clock and the records must be in place before the reading.
 */
import { SeededRandom } from '@tests/support/clinic/random.ts';
import { Reception } from '@tests/support/clinic/reception.ts';
import { drawSeed } from '@tests/support/clinic/seeds.ts';
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { aCharge, aClient, anEncounter, anInstallment, aPayment } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';
import {
  buildReceivableRows,
  computeReceivablesSummary,
  isReceivableOverdue,
} from '@/finance/model/receivable-list.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { computeReceivablesAging } from '../model/receivables-aging.ts';

/**
 * Drawn once when the module loads. The seed stands in the test's name, so a failing run can be
 * repeated with the same number.
 */
const SEEDS = Array.from({ length: 6 }, drawSeed);
const HOUR_MS = 3_600_000;

/**
 * The receivables' side of the comparison. The pages are gathered first because the rows are built
 * from the whole list in one call.
 */
async function readFinance(clinic: ClinicContainer) {
  const listed = [];
  for await (const page of clinic.financeiroUseCases.receivables.pages()) listed.push(...page);
  const rows = buildReceivableRows(listed, todayLocalDate());
  const payments = await clinic.financeiroUseCases.receivables.listPaymentsSince('');
  return { rows, summary: computeReceivablesSummary(rows, payments) };
}

it.each(SEEDS)('names the same debts and the same money as the receivables, seed %i', async (seed) => {
  const clinic = await openTestClinic('2026-03-02T13:00:00.000Z');
  const random = new SeededRandom(seed);
  const reception = new Reception(clinic, random);
  // Forty steps of at most 16 hours make 640 hours, so a clock that starts on 2 March at 13:00 UTC
  // stops by 29 March.
  for (let step = 0; step < 40; step += 1) {
    await reception.step();
    // All within one month: what is returned in a later month counts there.
    vi.setSystemTime(Date.now() + random.between(1, 16) * HOUR_MS);
  }
  const { rows, summary } = await readFinance(clinic);
  const day = await clinic.dashboardReader.readDay();
  const aging = computeReceivablesAging(day.installments, todayLocalDate());
  const told = reception.told.join('\n');
  // Ids are sorted on both sides because only the set of debts has to agree, not its order. The
  // reception's story is the failure message.
  expect(
    {
      received: day.revenueThisMonth,
      open: day.pendingChargesTotal,
      overdue: day.overdueDebts.map(({ id }) => id).sort(),
      late: day.overdueChargesTotal,
      aged: aging.totalOpen,
    },
    told,
  ).toEqual({
    received: summary.totalPaid,
    open: summary.totalPending,
    overdue: rows
      .filter((row) => isReceivableOverdue(row, todayLocalDate()))
      .map(({ id }) => id)
      .sort(),
    late: summary.totalOverdue,
    aged: summary.totalPending,
  });
});

it('lists what waits longest with the visit and the phone, and who came today by the hour', async () => {
  const clinic = await openTestClinic();
  await clinic.clients.upsert(aClient({ id: 'client_ana', phone: '31 99999-0000' }));
  await clinic.encounters.saveMany([
    anEncounter({ id: 'old', encounterNumber: 'ATD-2026-00007', encounterDate: '2026-01-05T12:00:00.000Z' }),
    // In UTC both are of a neighbouring day's date or hour.
    anEncounter({ id: 'late', encounterDate: '2026-03-11T01:30:00.000Z' }),
    anEncounter({ id: 'early', encounterDate: '2026-03-10T07:30' }),
    anEncounter({ id: 'early::animal::lua', encounterDate: '2026-03-10T07:30' }),
    anEncounter({ id: 'gone', encounterDate: '2026-03-10T09:00', status: 'cancelled' }),
  ]);
  // The first charge is split into the three installments below. The second has none, so its own
  // due date decides: 10 March as written, although 01:00 UTC is still the evening before at
  // UTC-3.
  await clinic.charges.saveMany([
    aCharge({ id: 'late', encounterId: 'old', total: 300, idempotencyKey: 'a' }),
    // Of the first versions: without installments, and due on the day that is written there.
    aCharge({ id: 'today', total: 50, dueAt: '2026-03-10T01:00:00.000Z' }),
  ]);
  await clinic.installments.saveMany(
    ['2026-01-10', '2026-02-10', '2026-12-10'].map((dueAt, place) =>
      anInstallment({
        id: `i${place}`,
        chargeId: 'late',
        installmentNumber: place + 1,
        totalInstallments: 3,
        dueAt,
      }),
    ),
  );
  // The cancelled visit and the one with the animal suffix are missing from today's list. The
  // visit of 01:30 UTC on 11 March stays, being 22:30 on the 10th at UTC-3.
  const day = await clinic.dashboardReader.readDay();
  expect(day.todayEncounters.map(({ id }) => id)).toEqual(['early', 'late']);
  const today = { startDate: '2026-03-10', endDate: '2026-03-10' };
  expect((await clinic.dashboardReader.readPeriod(today)).encounters).toHaveLength(2);
  // All that is open counts here, 300 and 50, also the installment due in December. The overdue
  // row below has 200, from January and February, and counts 59 days from 10 January: 21, 28 and
  // 10.
  expect(day.pendingChargesTotal).toBe(350);
  expect(day.overdueCharges).toEqual([
    expect.objectContaining({
      id: 'late',
      documentLabel: 'ATD-2026-00007',
      clientPhone: '31 99999-0000',
      installmentLabel: 'Parcelas 1, 2/3',
      remaining: 200,
      daysOverdue: 59,
    }),
  ]);
});

it('counts money on the day it came in, credit only once, and a visit billed twice once', async () => {
  const clinic = await openTestClinic();
  // Both charges bill the same visit. The one updated later stands, so the 7 paid on the other
  // must not show up in any sum.
  const visit = { encounterId: 'visit', total: 100 };
  await clinic.charges.saveMany([
    aCharge({ ...visit, id: 'first', updatedAt: '2026-03-01T10:00:00.000Z' }),
    aCharge({ ...visit, id: 'anew', updatedAt: '2026-03-02T10:00:00.000Z' }),
  ]);
  // At UTC-3 the 60 came in on 28 February at 22:00, while the 30 has a bare date and stays on 1
  // March. The 10 is credit being spent, which brings no new money, so March is left with 30.
  await clinic.payments.saveMany([
    aPayment({ chargeId: 'anew', amount: 60, receivedAt: '2026-03-01T01:00:00.000Z' }),
    aPayment({ chargeId: 'anew', amount: 30, receivedAt: '2026-03-01' }),
    aPayment({ chargeId: 'anew', amount: 10, receivedAt: '2026-03-05', method: 'client_credit' }),
    aPayment({ chargeId: 'first', amount: 7, receivedAt: '2026-03-05' }),
  ]);
  const february = await clinic.dashboardReader.readPeriod({
    startDate: '2026-02-28',
    endDate: '2026-02-28',
  });
  expect(february.payments.filter(({ day }) => day === '2026-02-28')).toEqual([
    { day: '2026-02-28', amount: 60 },
  ]);
  expect((await clinic.dashboardReader.readDay()).revenueThisMonth).toBe(30);
});
