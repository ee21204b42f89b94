/*
 * Checks how orphan charges, which name no encounter, are merged into the charge of the encounter
 * they belong to. Each merge case starts from one billed charge of 200 in two installments of 100
 * and adds payments; the test then follows the money through the ledger, the charge, the
 * installments and the outbox. A second set of rows holds matches too uncertain to act on, where
 * nothing may change.
 */
import { runRepair, type StoredRows } from '@tests/support/run-repair.ts';
import { expect, it } from 'vitest';
import { reconcileOrphanReceivables } from './reconcile-orphan-receivables.ts';

const ENCOUNTERS = [{ id: 'visit', clientId: 'ana' }];
const CHARGE = {
  id: 'billed',
  encounterId: 'visit',
  clientId: 'ana',
  totalAmount: 200,
  /** Left by a payment that was undone since. */
  paidAmount: 150,
  source: 'encounter_finalize',
};
/**
 * Without an `encounterId`, the client and the total of 200 are what ties it to `CHARGE`.
 */
const ORPHAN = { id: 'orphan', clientId: 'ana', totalAmount: 200, status: 'partial', notes: 'Importada' };
const INSTALLMENTS = [
  { id: 'i1', chargeId: 'billed', installmentNumber: 1, totalDue: 100, status: 'overdue' },
  { id: 'i2', chargeId: 'billed', installmentNumber: 2, totalDue: 100, status: 'open' },
];
const TENTH = '2026-01-10T15:00:00.000Z';

function payment(id: string, chargeId: string, amount: number, receivedAt = TENTH) {
  return { id, chargeId, amount, receivedAt };
}

/**
 * Takes the amount as positive and stores it negative, dated one day after the default payment.
 */
function reversal(id: string, chargeId: string, amount: number, reversalOfPaymentId: string) {
  return { ...payment(id, chargeId, -amount, '2026-01-11'), entryType: 'reversal', reversalOfPaymentId };
}

interface MergeCase {
  readonly behaviour: string;
  readonly orphans?: readonly object[];
  readonly payments: readonly object[];
  readonly paidAmount: number;
  readonly moved: readonly string[];
}

/**
 * Payments count as the same by amount and day, so in the first case `b` is passed over for `a`
 * and the sum is 50 + 80 = 130. In the second, the stale 150 on the charge has to fall to 0, as no
 * payment stands. In the third, `c` passes for the payment and `a` stays behind with its reversal.
 */
const CASES: readonly MergeCase[] = [
  {
    behaviour: 'a payment that the charge lacks moves to it; one that it has stays behind',
    payments: [payment('a', 'billed', 50), payment('b', 'orphan', 50), payment('c', 'orphan', 80)],
    paidAmount: 130,
    moved: ['c'],
  },
  {
    behaviour: 'a payment that was undone moves with its reversal and counts for nothing',
    payments: [payment('a', 'orphan', 150), reversal('b', 'orphan', 150, 'a')],
    paidAmount: 0,
    moved: ['a', 'b'],
  },
  {
    behaviour: 'a payment registered anew after its reversal counts',
    payments: [payment('a', 'orphan', 150), reversal('b', 'orphan', 150, 'a'), payment('c', 'orphan', 150)],
    paidAmount: 150,
    moved: ['c'],
  },
  {
    behaviour: 'two orphans with the same payment bring it once',
    orphans: [ORPHAN, { ...ORPHAN, id: 'twin' }],
    payments: [payment('a', 'orphan', 150), payment('b', 'twin', 150)],
    paidAmount: 150,
    moved: ['a'],
  },
  {
    behaviour: 'what was paid beyond the total is left for the credits',
    payments: [payment('a', 'orphan', 250)],
    paidAmount: 200,
    moved: ['a'],
  },
];

it.each(CASES)('$behaviour', async ({ orphans = [ORPHAN], payments, paidAmount, moved }) => {
  const database = await runRepair(reconcileOrphanReceivables, {
    encounters: ENCOUNTERS,
    charges: [CHARGE, ...orphans],
    payments,
    installments: INSTALLMENTS,
  });

  expect(await database.charges.get('billed')).toMatchObject({ paidAmount });
  expect(await database.charges.get('orphan')).toMatchObject({ status: 'cancelled', paidAmount: 0 });
  // Keys come back in ascending order, so a case must give the billed charge's own payments lower
  // ids than those that move. Cutting off the first `own` keys then leaves the moved ones.
  const own = payments.filter((stored) => 'chargeId' in stored && stored.chargeId === 'billed').length;
  const ledger = await database.payments.where('chargeId').equals('billed').primaryKeys();
  expect(ledger.slice(own)).toEqual(moved);
  const installments = await database.installments.toArray();
  // Money fills the installments in order: 130 gives 100 and 30, 200 gives 100 and 100.
  expect(installments.map((installment) => installment.paidAmount)).toEqual([
    Math.min(100, paidAmount),
    Math.max(0, paidAmount - 100),
  ]);
  // However often the charge was corrected, the server gets its last state.
  const queued = await database.outbox.get('repair-orphan-receivable-charges-billed');
  expect(queued?.payload.record).toEqual(await database.charges.get('billed'));
});

/**
 * With two equal charges nothing says which one the orphan repeats. Blank client ids must not
 * match each other either, or strangers' money would be merged.
 */
const UNCLEAR: Readonly<Record<string, StoredRows>> = {
  'two charges could be the same': {
    encounters: ENCOUNTERS,
    charges: [CHARGE, { ...CHARGE, id: 'other' }, ORPHAN],
  },
  'neither names a client': {
    encounters: [{ id: 'visit', clientId: '' }],
    charges: [
      { ...CHARGE, clientId: '' },
      { ...ORPHAN, clientId: ' ' },
      { ...ORPHAN, id: 'blank', clientId: '' },
    ],
  },
};

it.each(Object.entries(UNCLEAR))('leaves an orphan alone when %s', async (_reason, rows) => {
  const payments = [payment('a', 'orphan', 150), payment('b', 'blank', 150)];

  const database = await runRepair(reconcileOrphanReceivables, { ...rows, payments });

  expect(await database.payments.toArray()).toEqual(payments);
  // An empty outbox shows that no change was queued for the server.
  expect(await database.outbox.count()).toBe(0);
});
