/*
 * Checks that a charge is revived only when an audit entry and its note both say that a change of
 * status cancelled it.
 */
import { runRepair } from '@tests/support/run-repair.ts';
import { expect, it } from 'vitest';
import { restoreReclassifiedCharges } from './restore-reclassified-charges.ts';

const NOTE = 'Cancelada por reabertura de atendimento em lote';
/**
 * With 40 of 100 paid, a revived charge must come back as partial.
 */
const CANCELLED = {
  status: 'cancelled',
  totalAmount: 100,
  paidAmount: 40,
  notes: NOTE,
  cancelledAt: '2026-01-10',
  supersededAt: '2026-01-10',
};

it('revives what a change of status cancelled, installments included, and nothing else', async () => {
  // "wrong" has two entries but is one charge. "meant" has an entry but another note, and
  // "unrelated" has the note but no entry, so each lacks one of the two signs.
  const database = await runRepair(restoreReclassifiedCharges, {
    auditEvents: ['wrong', 'meant', 'wrong'].map((entityId, index) => ({
      id: `e${index}`,
      eventType: 'charge_cancelled_by_status_revert',
      entityId,
    })),
    charges: [
      { ...CANCELLED, id: 'wrong' },
      { ...CANCELLED, id: 'meant', notes: 'A pedido do cliente' },
      { ...CANCELLED, id: 'unrelated' },
    ],
    installments: [
      { id: 'i1', chargeId: 'wrong', status: 'cancelled', totalDue: 40, paidAmount: 40, cancelledAt: 'x' },
      { id: 'i2', chargeId: 'wrong', status: 'cancelled', totalDue: 60, paidAmount: 0 },
      { id: 'i3', chargeId: 'meant', status: 'cancelled', totalDue: 100, paidAmount: 0 },
    ],
  });

  // The line break after the old note shows that a line was added and the old text kept.
  expect(await database.charges.bulkGet(['wrong', 'meant', 'unrelated'])).toMatchObject([
    { status: 'partial', cancelledAt: null, supersededAt: null, notes: expect.stringContaining(`${NOTE}\n`) },
    { status: 'cancelled' },
    { status: 'cancelled' },
  ]);
  // The status follows the amounts: 40 of 40 is paid, 0 of 60 is open. The last row stays
  // cancelled along with its charge.
  expect(await database.installments.toArray()).toMatchObject([
    { status: 'paid', cancelledAt: null },
    { status: 'open' },
    { status: 'cancelled' },
  ]);
});
