/*
 * Checks which due dates, amounts and paid installments are read from the bill of a visit that is
 * being corrected. The cases build a charge with its installments, read the terms from them and
 * compare only the fields in question. The bills are either still partly open, cancelled on
 * reopening, or cancelled because another bill took their place.
 */
import { aCharge, anInstallment } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { todayLocalDate } from '@/lib/dates.ts';
import { isOneOf } from '@/lib/values.ts';
import { readAgreedTerms } from './agreed-terms.ts';

const [JANUARY, FEBRUARY, MARCH] = ['2026-01-10', '2026-02-10', '2026-03-10'] as const;

// Two unpaid days or more bring the paid ones back as well: with January paid and February and
// March owed, all three days return and January's 100 is listed as paid. With March alone owed,
// only March returns and nothing is listed.
it.each([
  [
    'a part was paid, and the rest is asked for beside it',
    [
      [JANUARY, 100],
      [JANUARY, 0],
    ],
    [JANUARY],
    [],
  ],
  [
    'only the last one is left',
    [
      [JANUARY, 100],
      [FEBRUARY, 100],
      [MARCH, 0],
    ],
    [MARCH],
    [],
  ],
  [
    'the first one is paid',
    [
      [JANUARY, 100],
      [FEBRUARY, 0],
      [MARCH, 0],
    ],
    [JANUARY, FEBRUARY, MARCH],
    [100],
  ],
  [
    'and part of the second one',
    [
      [JANUARY, 100],
      [FEBRUARY, 50],
      [MARCH, 0],
    ],
    [JANUARY, FEBRUARY, MARCH],
    [100],
  ],
  ['all is paid', [[JANUARY, 100]], [], []],
] as const)(
  'names the days that the next bill keeps, and what is paid of it, where %s',
  (_, asked, days, paid) => {
    // The place serves as the id, since two installments may fall on the same day.
    const installments = asked.map(([dueAt, paidAmount], place) =>
      anInstallment({ id: `${place}`, amount: 100, totalDue: 100, dueAt, paidAmount }),
    );
    const bill = { charge: aCharge({ status: 'partial' }), installments };
    // Where all is paid, both fields are left out of the result; the defaults let that compare as
    // empty lists.
    const { dueDates = [], paidInstallments = [] } = readAgreedTerms(bill);
    expect([dueDates, paidInstallments]).toEqual([days, paid]);
  },
);

it('passes over the days of before an earlier correction, also where a payment was given back since', () => {
  const ofBill = { amount: 100, totalDue: 100, status: 'cancelled' } as const;
  const [corrected, reopened] = ['2026-01-05T12:00:00.000Z', '2026-01-06T12:00:00.000Z'];
  const installments = [
    anInstallment({ ...ofBill, id: 'wrong', dueAt: JANUARY, cancelledAt: corrected }),
    anInstallment({ ...ofBill, id: 'right', dueAt: FEBRUARY, cancelledAt: reopened }),
    // Asks for what was given back.
    anInstallment({ ...ofBill, id: 'added', dueAt: MARCH, cancelledAt: reopened, createdAt: reopened }),
  ];
  // Only installments cancelled at the same moment as the charge count as asked for. The one
  // cancelled on the 5th differs from the charge's 6th, so January drops out.
  const charge = aCharge({ status: 'cancelled', cancelledAt: reopened });
  expect(readAgreedTerms({ charge, installments })).toMatchObject({ dueDates: [FEBRUARY, MARCH] });
});

it.each([
  // Asked of a visit that the other bill left out, the first would be overdue at once.
  ['the first', [JANUARY], [FEBRUARY, MARCH]],
  ['all', [JANUARY, FEBRUARY, MARCH], [todayLocalDate()]],
] as const)(
  'leaves installments to the bill that took the place of theirs, where %s had been paid',
  (_, paid, dueDates) => {
    const cancelledAt = '2026-01-20T12:00:00.000Z';
    const ofBill = { amount: 100, totalDue: 100, status: 'cancelled', cancelledAt } as const;
    const installments = [JANUARY, FEBRUARY, MARCH].map((dueAt) =>
      anInstallment({ ...ofBill, id: dueAt, dueAt, paidAmount: isOneOf(paid, dueAt) ? 100 : 0 }),
    );
    // The superseding date is what changes the outcome: without it, a paid January would come back
    // beside February and March, with its 100 listed as paid.
    const charge = aCharge({ status: 'cancelled', cancelledAt, supersededAt: cancelledAt });
    const { paidInstallments = [], ...agreed } = readAgreedTerms({ charge, installments });
    expect([agreed.dueDates, paidInstallments]).toEqual([dueDates, []]);
  },
);

it.each([
  ['a part', { totalDue: 400, paidAmount: 100 }, [[JANUARY, 300]]],
  ['all but a discount', { totalDue: 390, discountAmount: 10, paidAmount: 390 }, []],
] as const)(
  'keeps what an installment asked for, of which %s was paid before an earlier correction',
  (_, paid, rest) => {
    const cancelled = { status: 'cancelled', cancelledAt: '2026-01-05T12:00:00.000Z' } as const;
    // In the first case, January's remaining 300 stands beside the cancelled installment; in the
    // second nothing remained to ask for.
    const asked = [...rest, [FEBRUARY, 240], [MARCH, 200]] as const;
    const installments = [
      anInstallment({ id: 'before', amount: 400, dueAt: JANUARY, ...paid, ...cancelled }),
      ...asked.map(([dueAt, amount]) => anInstallment({ id: dueAt, amount, totalDue: amount, dueAt })),
    ];
    const bill = { charge: aCharge({ status: 'partial' }), installments };
    // January comes to 400 both times. With 100 paid, the cancelled installment counts for 400
    // less the open 300, and the 300 beside it makes up the rest. With 390 paid after a discount
    // of 10, nothing is open and the full 400 counts.
    expect(readAgreedTerms(bill)).toMatchObject({ amounts: [400, 240, 200] });
  },
);
