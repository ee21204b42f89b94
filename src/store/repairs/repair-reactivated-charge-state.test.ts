/*
 * Checks that only a charge that was really billed anew loses its cancellation marks. Five charges
 * carry the same mark, and four of them each miss one condition: one is cancelled, one belongs to
 * a batch, one has an encounter that is not completed and one has no installments.
 */
import { openDatabaseWith } from '@tests/support/run-repair.ts';
import { expect, it } from 'vitest';
import { repairReactivatedChargeState } from './repair-reactivated-charge-state.ts';

const CHARGE = {
  encounterId: 'done',
  batchCloseId: null,
  source: 'encounter_finalize',
  status: 'pending',
  supersededAt: '2026-01-10',
};

it('makes a charge visible again that was billed anew', async () => {
  const database = await openDatabaseWith({
    encounters: [
      { id: 'done', status: 'completed' },
      { id: 'open', status: 'batch_pending' },
    ],
    charges: [
      { ...CHARGE, id: 'billed anew' },
      { ...CHARGE, id: 'cancelled', status: 'cancelled' },
      { ...CHARGE, id: 'in a batch', batchCloseId: 'b' },
      { ...CHARGE, id: 'still open', encounterId: 'open' },
      { ...CHARGE, id: 'without installments' },
    ],
    installments: ['billed anew', 'cancelled', 'in a batch', 'still open'].map((chargeId) => ({
      id: chargeId,
      chargeId,
      status: 'open',
    })),
  });
  expect(await repairReactivatedChargeState()).toBe(1);

  const visible = await database.charges.filter((charge) => charge.supersededAt === null).toArray();
  expect(visible.map(({ id, status }) => [id, status])).toEqual([['billed anew', 'pending']]);
  // The list must hold exactly one entry, and its record must match the stored row after the
  // repair.
  expect(await database.outbox.toArray()).toMatchObject([
    { eventType: 'update', payload: { record: visible[0] } },
  ]);
});
