/*
 * Runs the repairs together, where the tests beside it take them singly. The first test damages
 * one field at a time in a small clinic, stores all the damaged copies in one database, and runs
 * the upgrade repairs and then those of every start, twice, to show that they settle. The second
 * writes a charge and a payment under an old schema and opens the same storage with the current
 * database class, so that the real chain of upgrades does the work.
 */
import { runRepair, type StoredRows } from '@tests/support/run-repair.ts';
import Dexie from 'dexie';
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { expect, it } from 'vitest';
import type { PlainObject } from '@/lib/values.ts';
import { LocalDatabase } from '../database.ts';
import { UPGRADE_REPAIRS } from '../upgrade-repairs.ts';
import { declareUpgrades } from '../upgrades/declare-upgrades.ts';
import { SCHEMA_HISTORY } from '../upgrades/history.ts';
import { backfillMissingClients } from './backfill-missing-clients.ts';
import { repairReactivatedChargeState } from './repair-reactivated-charge-state.ts';
import { repairReferenceCostScaleAgain } from './repair-reference-cost-scale.ts';

/**
 * Rows by store name, typed loosely so that a field can hold a value which its real type forbids.
 */
type Clinic = Readonly<Record<string, readonly PlainObject[]>>;

/** Records in which every repair finds something to do; "@" stands for the clinic. */
const CLINIC: Clinic = {
  encounters: [
    {
      id: '@visit',
      clientId: '@ana',
      clientName: 'Ana',
      status: 'completed',
      batchCloseGroupId: '@batch2',
      financialSnapshot: { chargeId: '@batched2' },
      attachments: [{ id: 'x' }],
      updatedAt: '2026-01-10T15:00:00.000Z',
    },
  ],
  charges: [
    {
      id: '@billed',
      encounterId: '@visit',
      clientId: '@ana',
      clientName: 'Ana',
      source: 'encounter_finalize',
      status: 'pending',
      totalAmount: 100,
      paidAmount: 0,
      billingType: 'single',
      installmentCount: 1,
      supersededAt: '2026-01-10',
      createdAt: '2026-01-10',
      updatedAt: '2026-01-10',
    },
    {
      id: '@orphan',
      clientId: '@ana',
      status: 'paid',
      totalAmount: 100,
      idempotencyKey: '',
      notes: 'Importada',
    },
    { id: '@reverted', status: 'cancelled', notes: 'Cancelada por reabertura de atendimento em lote' },
    { id: '@batched1', batchCloseId: '@batch1', status: 'paid', totalAmount: 100, paidAmount: 100 },
    { id: '@batched2', batchCloseId: '@batch2', status: 'pending', totalAmount: 100, dueAt: '2026-02-01' },
  ],
  payments: [
    { id: '@p1', chargeId: '@orphan', amount: 130, receivedAt: '2026-01-10' },
    { id: '@p2', chargeId: '@orphan', amount: -10, entryType: 'reversal', reversalOfPaymentId: '@p3' },
  ],
  installments: [
    { id: '@i1', chargeId: '@billed', installmentNumber: 1, totalDue: 100, feeAmount: 3, status: 'open' },
    { id: '@i2', chargeId: '@batched2', installmentNumber: 1, totalDue: 100, paidAmount: 5, notes: 'x' },
    { id: '@i3', chargeId: '@reverted', status: 'cancelled', totalDue: 100 },
  ],
  batchCloses: ['@batch1', '@batch2'].map((id) => ({
    id,
    clientId: '@ana',
    encounterIds: ['@visit'],
    netAmount: 100,
    totalAmount: 100,
    status: 'completed',
    batchNumber: 'LOTE-2026-7QX2',
    notes: '',
    createdAt: '2026-01-10',
  })),
  auditEvents: [{ id: '@e', eventType: 'charge_cancelled_by_status_revert', entityId: '@reverted' }],
  products: [
    {
      id: '@box',
      name: 'Dipirona',
      salePrice: 50,
      avgCost: 4500,
      batches: [{ unitCost: 45 }],
      saleUnits: [{}],
    },
  ],
  encounterItems: [
    {
      id: '@item',
      encounterId: '@visit',
      type: 'product',
      catalogItemId: '@box',
      referenceCost: 4500,
      saleUnitConversionFactorToBase: 1,
    },
  ],
};

/**
 * A missing value, a number, a text and an object: whatever type a field should have, some of
 * these do not fit it.
 */
const ODD_VALUES = [null, 7, 'x', {}];

/** One clinic for each field and each odd value that it can hold. */
function storeOddClinics(): StoredRows {
  const clinics = Object.entries(CLINIC).flatMap(([name, rows]) =>
    rows.flatMap((row, index) =>
      Object.keys(row)
        .filter((field) => field !== 'id')
        .flatMap((field) =>
          ODD_VALUES.map((odd) => ({ [name]: rows.with(index, { ...row, [field]: odd }) })),
        ),
    ),
  );
  const texts = clinics.map((changed, index) =>
    JSON.stringify({ ...CLINIC, ...changed }).replaceAll('@', `${index}-`),
  );
  const stored: Clinic[] = texts.map((text) => JSON.parse(text));
  return Object.fromEntries(
    Object.keys(CLINIC).map((name) => [name, stored.flatMap((rows) => rows[name] ?? [])]),
  );
}

/**
 * Gives how many corrections the three made in all. The awaits stand in the array, so each repair
 * ends before the next begins.
 */
async function runRepairsOfEveryStart(): Promise<number> {
  const repaired = [
    await backfillMissingClients(),
    await repairReferenceCostScaleAgain(),
    await repairReactivatedChargeState(),
  ];
  return repaired.reduce((sum, count) => sum + count, 0);
}

// 82 fields with four odd values each make 328 clinics in one database, too many to count on
// Vitest's default limit of five seconds.
it('no stored value stops a repair, and a second start finds nothing more to do', {
  timeout: 30_000,
}, async () => {
  const database = await runRepair(async (transaction) => {
    // One after the other in the same transaction, so each repair meets what those before it left
    // behind.
    for (const repair of Object.values(UPGRADE_REPAIRS)) await repair(transaction);
  }, storeOddClinics());
  // Something must be left for the first start, or the 0 of the second would prove nothing.
  expect(await runRepairsOfEveryStart()).toBeGreaterThan(0);
  const sent = await database.outbox.toArray();

  expect(await runRepairsOfEveryStart()).toBe(0);
  // A correction queued again would replace its row under the same id; comparing whole rows, times
  // included, shows what a count would hide.
  expect(await database.outbox.toArray()).toEqual(sent);
});

it('a clinic that comes from far back keeps its money to the cent', async () => {
  // Both databases need this same factory and the same name: that is how the new one finds what
  // the old one wrote.
  const runtime = { indexedDB: new IDBFactory(), IDBKeyRange };
  const old = new Dexie('clinic', runtime);
  for (const { version, tables = {} } of SCHEMA_HISTORY) {
    // Declaring nothing above 15 makes Dexie create the storage as it was then, with the later
    // upgrades still to come.
    if (version <= 15) old.version(version).stores(tables);
  }
  // The total is text with a decimal comma, and the three installments exist only as a number: the
  // upgrades have to create their rows.
  await old.table('charges').put({ id: 'c', totalAmount: '100,00', installmentCount: 3, clientId: 'ana' });
  await old.table('payments').put({ id: 'p', chargeId: 'c', amount: 50, receivedAt: '2024-03-10' });
  // IndexedDB starts an upgrade only when no connection to the older version is open.
  old.close();

  const database = new LocalDatabase('clinic', runtime);
  // Must come before open(): Dexie takes no new versions once a database is open.
  declareUpgrades(database, UPGRADE_REPAIRS);
  await database.open();

  expect(await database.charges.get('c')).toMatchObject({
    paidAmount: 50,
    status: 'partial',
    netAmount: 100,
  });
  // 100.00 in three parts is 33.33 twice and 33.34 last, so that no cent is lost. The payment of
  // 50 fills the first part and leaves 16.67 for the second. The last total is compared with a
  // tolerance far below a cent, for floating-point error.
  expect(await database.installments.toArray()).toMatchObject([
    { totalDue: 33.33, paidAmount: 33.33, status: 'paid', paidAt: '2024-03-10' },
    { totalDue: 33.33, paidAmount: 16.67, status: 'partial' },
    { totalDue: expect.closeTo(33.34, 9), paidAmount: 0, status: 'open' },
  ]);
  const markers = await database.appState.toCollection().primaryKeys();
  // One marker for each upgrade repair, also for those that found nothing to correct here.
  expect(markers).toHaveLength(Object.keys(UPGRADE_REPAIRS).length);
});
