/*
 * Checks the figures behind the dashboard with small inputs whose results can be worked out by
 * hand: date ranges, totals by period, the age of open debts, their concentration on clients, due
 * boosters and the texts of reminders. The cases share a fixed today, handed over as an argument
 * where a function takes it and set on the clock for whatever reads the time itself. Each case
 * builds its own records.
 */
import { anAnimal } from '@tests/support/records.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { normalizeVaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { resolveReportRange } from './dashboard-period.ts';
import { computeDebtorConcentration } from './debtor-concentration.ts';
import { listDueBoosters } from './due-boosters.ts';
import { buildOperationalReport } from './operational-report.ts';
import type { OverdueDebt } from './overdue-debts.ts';
import { computeReceivablesAging } from './receivables-aging.ts';
import { buildAppointmentReminderMessage, buildChargeReminderMessage } from './reminders.ts';

const TODAY = '2026-03-10';

// Only Date is faked, so real timers keep running. At 13:00 UTC the day is the same in Brazil,
// which keeps TODAY true in local time as well.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${TODAY}T13:00:00.000Z`) }));
afterEach(() => void vi.useRealTimers());

// The seven days include today. A week runs from Monday to Sunday: Sunday 15 March still belongs
// to the week of the 9th, and the 16th opens a new one. February 2028 has 29 days.
it.each([
  ['last7days', '2026-03-10', '2026-03-04', '2026-03-10'],
  ['currentWeek', '2026-03-15', '2026-03-09', '2026-03-15'],
  ['currentWeek', '2026-03-16', '2026-03-16', '2026-03-22'],
  ['currentMonth', '2028-02-10', '2028-02-01', '2028-02-29'],
  ['custom', '2026-03-10', '2026-01-05', '2026-02-01'],
] as const)('%s on %s goes from %s to %s', (preset, today, startDate, endDate) => {
  // Passed to every preset, but only 'custom' may use it, and it has to put the two dates in
  // order.
  const typedTheWrongWayRound = { startDate: '2026-02-01', endDate: '2026-01-05' };
  expect(resolveReportRange(preset, today, typedTheWrongWayRound)).toMatchObject({ startDate, endDate });
});

it('adds up a period by day, and a long one by month', () => {
  const source = {
    payments: [
      { day: '2026-03-02', amount: 200.1 },
      { day: '2026-03-02', amount: -50.2 },
      { day: '2026-04-01', amount: 7 },
    ],
    installments: [
      { dueDay: '2026-03-01', remaining: 30, isOverdue: true },
      { dueDay: '2026-03-31', remaining: 40, isOverdue: false },
    ],
    encounters: [
      { day: '2026-03-02', billedAmount: 100 },
      { day: '2026-03-02', billedAmount: null },
    ],
  };
  // Only the custom range reads these dates; for 'currentMonth' they make no difference.
  const custom = { startDate: '2026-03-01', endDate: '2026-04-15' };
  const month = buildOperationalReport(source, resolveReportRange('currentMonth', TODAY, custom));
  // Revenue is 200.1 - 50.2 = 149.9, with April's 7 left out. An overdue installment counts under
  // overdue and not under receivable too. The encounter with a null billedAmount counts as a visit
  // but not in the average, which is 100 / 1 and not 100 / 2.
  expect(month.totals).toEqual({
    revenue: 149.9,
    receivable: 40,
    overdue: 30,
    encounters: 2,
    billed: 100,
    billedEncounters: 1,
    averageTicket: 100,
  });
  // March has 31 buckets, empty days included, and index 1 is the 2nd.
  expect([month.buckets.length, month.buckets[1]?.revenue]).toEqual([31, 149.9]);
  // These 46 days are long enough to be grouped by month.
  const longer = buildOperationalReport(source, resolveReportRange('custom', TODAY, custom));
  expect(longer.buckets.map(({ key, revenue }) => [key, revenue])).toEqual([
    ['2026-03', 149.9],
    ['2026-04', 7],
  ]);
});

it('ages what is open: due today is not late', () => {
  const aging = computeReceivablesAging(
    [
      { remaining: 400, dueDay: TODAY },
      { remaining: 100, dueDay: '2026-02-28' },
      { remaining: 300, dueDay: '2026-01-19' },
      { remaining: 9, dueDay: '' },
    ],
    TODAY,
  );
  // The 9 without a due day is in no figure. Late are 100 + 300 of 800, so 50 percent. Their ages
  // are 10 and 50 days, weighted by amount: (100 × 10 + 300 × 50) / 400 = 40. The 400 due today
  // isn't part of that average.
  expect(aging).toMatchObject({ totalOpen: 800, overdueShare: 50, weightedAverageAge: 40 });
  expect(aging.buckets.map(({ amount }) => amount)).toEqual([400, 100, 300, 0, 0]);
});

it('keeps namesakes apart and joins the debts of one client', () => {
  const owe = (clientId: string, clientName: string, remaining: number): OverdueDebt => ({
    id: `${clientId}${remaining}`,
    clientId,
    clientName,
    remaining,
    dueDay: '2026-03-01',
    daysOverdue: 9,
    installmentLabel: '',
    encounterId: null,
    isBatch: false,
  });
  const debts = [
    owe('c1', 'Ana', 100),
    owe('c2', 'Ana', 300),
    owe('c3', 'Rui', 400),
    owe('c3', 'Rui Dias', 100),
    owe('', 'Bia', 100),
  ];
  const { rows, clientsFor80Percent } = computeDebtorConcentration(debts);
  // The id joins 'Rui' and 'Rui Dias' into 500 and keeps the two named Ana apart; the debt without
  // a client id still gets a row.
  expect(rows.map(({ amount, chargeCount }) => [amount, chargeCount])).toEqual([
    [500, 2],
    [300, 1],
    [100, 1],
    [100, 1],
  ]);
  // The total is 1000, and 500 + 300 reaches exactly 80 percent of it.
  expect(clientsFor80Percent).toBe(2);
});

it('lists the boosters nearest to today that are still to be given', () => {
  const vaccinate = (animalId: string, appliedAt: string, nextBoosterAt: string) =>
    normalizeVaccineRecord({
      id: `${animalId}-${appliedAt}`,
      animalId,
      vaccineName: 'Raiva',
      appliedAt,
      nextBoosterAt,
    });
  // Adding 10 gives days 10 to 21, two digits each, so the dates are valid without padding.
  const forgotten = Array.from({ length: 12 }, (_, place) =>
    vaccinate(`old${place}`, '2019-01-01', `2020-01-${place + 10}T12:00:00.000Z`),
  );
  // The first booster of 'given' is settled by the later application, whose own booster is a year
  // away. 'dead' and 'archived' would be due but for the animals' status.
  const records = [
    ...forgotten,
    vaccinate('given', '2025-01-01', '2026-03-01T12:00:00.000Z'),
    vaccinate('given', '2026-03-01', '2027-03-01T12:00:00.000Z'),
    vaccinate('dead', '2025-01-01', '2026-03-09T12:00:00.000Z'),
    vaccinate('archived', '2025-01-01', '2026-03-09T12:00:00.000Z'),
    vaccinate('soon', '2025-01-01', '2026-03-15T12:00:00.000Z'),
    vaccinate('late', '2025-01-01', '2026-03-08T12:00:00.000Z'),
  ];
  // The other ids have no animal record at all, and their boosters must be listed all the same.
  const gone = [anAnimal({ id: 'dead', status: 'obito' }), anAnimal({ id: 'archived', status: 'inativo' })];
  const boosters = listDueBoosters(records, gone, TODAY);
  // Twelve forgotten ones and two recent ones are cut to ten. The cut keeps those nearest to today
  // while the list runs from oldest to newest, so 'late' and 'soon' come last.
  expect(boosters).toHaveLength(10);
  expect(boosters.slice(-2).map(({ animalId, daysUntil }) => [animalId, daysUntil])).toEqual([
    ['late', -2],
    ['soon', 5],
  ]);
});

it('writes to clients in whole sentences, whatever is missing', () => {
  const charge = { clientName: 'Ana', remaining: 200, dueDay: '2026-02-10' };
  // In the patterns \s stands between R$ and the number because it matches a no-break space as
  // well as an ordinary one.
  expect(
    buildChargeReminderMessage({
      ...charge,
      installmentLabel: 'Parcela 2/3',
      documentLabel: 'ATD-2026-00007',
    }),
  ).toMatch(/^Olá, Ana! .*R\$\s200,00 \(Parcela 2\/3\) referente a ATD-2026-00007 venceu em 10\/02\/2026\. /);
  expect(
    buildChargeReminderMessage({ ...charge, clientName: ' ', installmentLabel: '', documentLabel: '—' }),
  ).toMatch(/^Olá! .*R\$\s200,00 venceu em/);
});

it('reminds nobody of a horse that has died since it was booked, or was sold', () => {
  const share = { clientName: '', percent: 50 };
  // Both hold half of 'sol', so 'ana' is still an owner although the animal's clientId is 'beto'.
  const ownerShares = ['beto', 'ana'].map((clientId) => ({ ...share, clientId }));
  const animals = new Map(
    [
      anAnimal({ id: 'trovao', clientId: 'ana', status: 'obito' }),
      anAnimal({ id: 'vendida', clientId: 'beto' }),
      anAnimal({ id: 'sol', clientId: 'beto', ownerShares }),
    ].map((animal) => [animal.id, animal]),
  );
  // The reminder goes to 'ana', and the name '—' counts as none, hence the plain greeting.
  const remind = (animalIds: string[], animalNames: string[]) =>
    buildAppointmentReminderMessage(
      {
        ...{ clientId: 'ana', clientName: '—', type: 'vaccine', animalIds, animalNames },
        startAt: '2026-03-12T18:30:00.000Z',
      },
      animals,
    );
  // The blank entry and the dead 'trovao' drop out. 'lua' isn't in the map, yet is named, since
  // nothing speaks against it. 18:30 UTC is written as 15:30, the clinic's time.
  expect(remind(['', 'lua', 'trovao', 'sol'], ['', 'Lua', 'Trovão', 'Sol'])).toBe(
    'Olá! Lembrete do seu compromisso: Vacinação do(a) Lua, Sol em 12/03/2026 às 15:30. Podemos confirmar?',
  );
  // With every booked animal dead or with another owner there is no message, whereas an
  // appointment booked without animals still gets one, as the next line expects.
  expect(remind(['trovao', 'vendida'], ['Trovão', 'Vendida'])).toBeNull();
  expect(remind([], [])).toMatch(/: Vacinação em 12\/03\/2026/);
});
