/*
 * Runs the reconciliation of batch closings on small sets of rows and checks which closings and
 * installments end up cancelled, and where an encounter points afterwards. `storeClosings` turns
 * short descriptions into rows with linked ids, so a case states just what sets its closings
 * apart. The table of cases covers the choice of the closing that stands; the last test covers the
 * encounters.
 */
import { runRepair } from '@tests/support/run-repair.ts';
import { expect, it } from 'vitest';
import { reconcileBatchCloseDuplicates } from './reconcile-batch-close-duplicates.ts';

interface Closing {
  readonly id: string;
  readonly createdAt: string;
  /**
   * Left out, the closing gets neither a charge nor an installment.
   */
  readonly chargeStatus?: string;
  readonly paidAmount?: number;
  /**
   * Laid over the closing's row last, so it can replace any default there.
   */
  readonly fields?: object;
}

/**
 * By default the closings share client, encounters and net amount, which makes them duplicates
 * until a case says otherwise. A billed closing `a` gets `charge-a` and `inst-a`; the installment
 * is open whatever the charge's status.
 */
function storeClosings(closings: readonly Closing[]) {
  const billed = closings.filter(({ chargeStatus }) => chargeStatus !== undefined);
  return {
    batchCloses: closings.map(({ id, createdAt, fields }) => ({
      id,
      createdAt,
      clientId: 'ana',
      encounterIds: ['v1', 'v2'],
      netAmount: 300,
      status: 'completed',
      ...fields,
    })),
    charges: billed.map(({ id, chargeStatus, paidAmount = 0 }) => ({
      id: `charge-${id}`,
      batchCloseId: id,
      status: chargeStatus,
      paidAmount,
    })),
    installments: billed.map(({ id }) => ({ id: `inst-${id}`, chargeId: `charge-${id}`, status: 'open' })),
  };
}

const MONDAY = '2026-01-05';
const TUESDAY = '2026-01-06';
const WEDNESDAY = '2026-01-07';

/**
 * `cancelled` lists ids in ascending order, since the rows are read back by key. In the first case
 * `b` names its encounters in another order, with blanks and a repeat, and still counts as the
 * same work as `a` and `c`.
 */
const CASES: readonly { behaviour: string; closings: readonly Closing[]; cancelled: readonly string[] }[] = [
  {
    behaviour: 'the oldest closing stands',
    closings: [
      { id: 'a', createdAt: WEDNESDAY, chargeStatus: 'pending' },
      { id: 'b', createdAt: MONDAY, chargeStatus: 'pending', fields: { encounterIds: ['v2', ' v1 ', 'v2'] } },
      { id: 'c', createdAt: TUESDAY, chargeStatus: 'pending' },
    ],
    cancelled: ['a', 'c'],
  },
  {
    behaviour: 'the closing that the client paid stands, though a later one',
    closings: [
      { id: 'a', createdAt: MONDAY, chargeStatus: 'pending' },
      { id: 'b', createdAt: TUESDAY, chargeStatus: 'partial', paidAmount: 100 },
    ],
    cancelled: ['a'],
  },
  {
    behaviour: 'a closing that was billed stands before one that was not',
    closings: [
      { id: 'a', createdAt: MONDAY },
      { id: 'b', createdAt: TUESDAY, chargeStatus: 'pending' },
    ],
    cancelled: ['a'],
  },
  {
    behaviour: 'closings of other work, other amounts or without a live charge are no duplicates',
    closings: [
      { id: 'a', createdAt: MONDAY, chargeStatus: 'pending' },
      { id: 'b', createdAt: TUESDAY, chargeStatus: 'pending', fields: { netAmount: 300.01 } },
      { id: 'c', createdAt: TUESDAY, chargeStatus: 'cancelled' },
      { id: 'd', createdAt: TUESDAY, chargeStatus: 'pending', fields: { encounterIds: [] } },
      { id: 'e', createdAt: TUESDAY, chargeStatus: 'pending', fields: { encounterIds: null } },
    ],
    cancelled: [],
  },
];

it.each(CASES)('$behaviour', async ({ closings, cancelled }) => {
  const database = await runRepair(reconcileBatchCloseDuplicates, storeClosings(closings));

  const superseded = (await database.batchCloses.toArray()).filter(({ status }) => status === 'cancelled');
  expect(superseded.map(({ id }) => id)).toEqual(cancelled);
  const installments = await database.installments.where('status').equals('cancelled').toArray();
  // A closing can be superseded without having been billed, as `a` in the third case; no cancelled
  // installment is expected for it.
  const billed = cancelled.filter((id) => closings.some((it) => it.id === id && it.chargeStatus));
  expect(installments.map(({ id }) => id)).toEqual(billed.map((id) => `inst-${id}`));
});

it('leads encounters to the closing that stands without passing for a newer version of their notes', async () => {
  const rows = storeClosings([
    { id: 'a', createdAt: MONDAY, chargeStatus: 'pending' },
    { id: 'b', createdAt: TUESDAY, chargeStatus: 'paid', paidAmount: 300 },
  ]);
  const attachments = [{ id: 'x', content: 'data:…' }];

  const database = await runRepair(reconcileBatchCloseDuplicates, {
    ...rows,
    encounters: [
      {
        id: 'v1',
        clientId: 'ana',
        batchCloseGroupId: 'a',
        financialSnapshot: { chargeId: 'charge-a', totalAmount: 150 },
        attachments,
        updatedAt: '2025-12-01T10:00:00.000Z',
      },
    ],
  });

  // The links move from `a` to `b`, which was paid, while the amount of 150 stays. The time rises
  // by one millisecond from the stored one instead of jumping to the time of the repair, so an
  // edit made later than that still counts as newer.
  const relinked = {
    batchCloseGroupId: 'b',
    financialSnapshot: { chargeId: 'charge-b', totalAmount: 150 },
    updatedAt: '2025-12-01T10:00:00.001Z',
  };
  expect(await database.encounters.get('v1')).toMatchObject({ ...relinked, attachments });
  const queued = await database.outbox.where('aggregateType').equals('encounters').toArray();
  expect(queued).toMatchObject([{ payload: { record: { ...relinked, attachments: [{ id: 'x' }] } } }]);
});
