/*
 * Runs the repair of charges, installments and credits on small made-up databases and compares
 * what is stored afterwards. Each case gives the rows before, all around the one charge 'c', and
 * the fields that matter after. One shared test body reads the charge, the installments, the
 * credits and the outbox, so a new behaviour needs a new case and no new code.
 */
import { runRepair, type StoredRows } from '@tests/support/run-repair.ts';
import { expect, it } from 'vitest';
import { repairLegacyFinancialStructure } from './repair-legacy-financial-structure.ts';

const CHARGE = { id: 'c', clientId: 'ana', clientName: 'Ana', totalAmount: 100, status: 'pending' };
/**
 * Already has the billing type and installment count that the repair would work out, so the charge
 * itself is not saved again. The single queued record in its case is therefore the installment.
 */
const PAID_CHARGE = {
  ...CHARGE,
  paidAmount: 100,
  status: 'paid',
  billingType: 'single',
  installmentCount: 1,
};
const TENTH = '2026-01-10T15:00:00.000Z';

/**
 * The id is made of amount and time, so a reversal can name the payment it takes back by building
 * the same payment again. Two payments of equal amount need different times.
 */
function payment(amount: number, receivedAt = TENTH) {
  return { id: `${amount} ${receivedAt}`, chargeId: 'c', amount, receivedAt };
}

function installment(installmentNumber: number, totalDue: number, fields: object = {}) {
  return {
    id: `i${installmentNumber}`,
    chargeId: 'c',
    installmentNumber,
    totalDue,
    status: 'open',
    ...fields,
  };
}

/**
 * Expectations that a case leaves out differ in meaning: without installments or queued nothing is
 * checked, without credits there must be none.
 */
interface ReceivableCase {
  readonly behaviour: string;
  readonly before: StoredRows;
  readonly charge: object;
  readonly installments?: readonly object[];
  readonly credits?: readonly number[];
  /** How many records go to the server. */
  readonly queued?: number;
}

/**
 * The amounts follow from what is owed. A total of 100 with 130 received leaves 30 as credit. A
 * card fee of 3 raises what is owed to 103, so 103 received leaves nothing. Interest of 10 is
 * inside the total of 110 already, so 125 received leaves 15. And 50 spread over 33.33, 33.33 and
 * 33.34 fills the first, leaves 16.67 for the second and nothing for the third.
 */
const CASES: readonly ReceivableCase[] = [
  {
    behaviour: 'what was paid beyond the total becomes a credit',
    before: { charges: [CHARGE], payments: [payment(130)], installments: [installment(1, 100)] },
    charge: { paidAmount: 100, status: 'paid' },
    installments: [{ paidAmount: 100, status: 'paid', paidAt: TENTH }],
    credits: [30],
  },
  {
    behaviour: 'an overpayment is credited once',
    before: {
      charges: [CHARGE],
      payments: [payment(130)],
      clientCredits: [{ id: 'own', originChargeId: 'c', amount: 30 }],
    },
    charge: { paidAmount: 100, status: 'paid' },
    credits: [30],
  },
  {
    behaviour: 'a card fee on top of the total is no overpayment',
    before: {
      charges: [CHARGE],
      payments: [payment(103)],
      installments: [installment(1, 103, { feeAmount: 3 })],
    },
    charge: { paidAmount: 103, status: 'paid' },
    installments: [{ paidAmount: 103, status: 'paid' }],
  },
  {
    behaviour: 'interest is in the total already and does not count twice',
    before: {
      charges: [{ ...CHARGE, totalAmount: 110 }],
      payments: [payment(125)],
      installments: [installment(1, 110, { feeAmount: 10 })],
    },
    charge: { paidAmount: 110, status: 'paid' },
    credits: [15],
  },
  {
    behaviour: 'installments learn what was paid on their charge',
    before: {
      charges: [{ ...CHARGE, paidAmount: 50, status: 'partial' }],
      payments: [payment(20, '2026-01-05'), payment(30)],
      installments: [installment(1, 33.33), installment(2, 33.33), installment(3, 33.34)],
    },
    charge: { paidAmount: 50, status: 'partial', billingType: 'installment', installmentCount: 3 },
    installments: [
      { paidAmount: 33.33, status: 'paid', paidAt: TENTH },
      { paidAmount: 16.67, status: 'partial', paidAt: TENTH },
      { paidAmount: 0, status: 'open', paidAt: null },
    ],
  },
  {
    behaviour: 'installments marked as paid without an amount get what was paid, or they would look overdue',
    before: {
      charges: [PAID_CHARGE],
      installments: [installment(1, 100, { status: 'paid', paidAmount: 0 })],
    },
    charge: PAID_CHARGE,
    installments: [{ status: 'paid', paidAmount: 100 }],
    queued: 1,
  },
  {
    behaviour: 'a charge without installments gets one, also where amounts were typed as text',
    before: {
      charges: [{ ...CHARGE, clientName: 7, totalAmount: '12,50', paidAmount: '5', dueAt: '2026-02-01' }],
    },
    charge: { paidAmount: 5, status: 'partial' },
    installments: [{ amount: 12.5, paidAmount: 5, status: 'partial', dueAt: '2026-02-01', clientName: '7' }],
  },
  {
    behaviour: 'a charge of nothing without any movement is cancelled',
    before: { charges: [{ ...CHARGE, totalAmount: 0 }] },
    charge: { status: 'cancelled' },
  },
  {
    behaviour: 'a charge of nothing that was once paid stays',
    before: {
      charges: [{ ...CHARGE, totalAmount: 0 }],
      payments: [
        payment(10),
        { ...payment(-10), entryType: 'reversal', reversalOfPaymentId: payment(10).id },
      ],
    },
    charge: { status: 'pending' },
  },
];

it.each(CASES)('$behaviour', async ({ before, charge, installments, credits = [], queued }) => {
  const database = await runRepair(repairLegacyFinancialStructure, before);

  expect(await database.charges.get('c')).toMatchObject(charge);
  // Fields that a case does not name are ignored, but the number of installments must match
  // exactly.
  if (installments) expect(await database.installments.toArray()).toMatchObject(installments);
  expect((await database.clientCredits.toArray()).map((credit) => credit.amount)).toEqual(credits);
  if (queued !== undefined) expect(await database.outbox.count()).toBe(queued);
});
