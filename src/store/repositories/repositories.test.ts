/*
 * Runs the repositories against a test database, mostly by writing through one and reading back
 * through the same one. Each test opens its own test clinic before it touches getDatabase(). That
 * direct access serves where a repository would hide what matters: rows that are marked as
 * deleted, fields that exist only in storage, or rows of a shape that the repository's types do
 * not accept. The record builders fill in whatever a case leaves out, so the values written in a
 * test are the ones its outcome turns on.
 */
import {
  aCharge,
  aClient,
  anAnimal,
  anEncounter,
  anEncounterItem,
  anInstallment,
  aProduct,
} from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { describe, expect, it } from 'vitest';
import { splitEncounterByAnimal } from '@/encounters/domain/model/animal-group.ts';
import { normalizePrescription } from '@/encounters/domain/model/prescription.ts';
import { createEmptyVitalSigns } from '@/encounters/domain/model/vital-signs.ts';
import type { Charge } from '@/finance/model/charge.ts';
import { normalizeNotaFiscal } from '@/finance/model/fiscal-readers.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { getDatabase } from '../database.ts';

const YESTERDAY = '2026-03-09T13:00:00.000Z';
const LAST_YEAR = '2025-03-10T13:00:00.000Z';

const idsOf = (records: readonly { id: string }[]) => records.map((record) => record.id);

describe('clinical records', () => {
  it('hides deleted and unnumbered encounters from the list, and finds drafts by client and animal', async () => {
    const { encounters } = await openTestClinic();
    // The draft has a number made of a blank alone, which counts as no number. The deleted
    // encounter shares animal 'b' with the other two, so only its deletion mark can keep it out of
    // the results for that animal.
    await encounters.saveMany([
      anEncounter({ id: 'numbered', animalIds: ['a', 'b'] }),
      anEncounter({ id: 'draft', animalIds: ['b'], encounterNumber: ' ' }),
      anEncounter({ id: 'deleted', animalIds: ['b'], deletedAt: YESTERDAY }),
    ]);

    // Only the full list asks for a number; the lookups by client and animal below give the draft
    // as well.
    expect(idsOf(await encounters.list())).toEqual(['numbered']);
    expect(idsOf(await encounters.listByClient('client_ana'))).toEqual(['draft', 'numbered']);
    expect(idsOf(await encounters.listByAnimal('a'))).toEqual(['numbered']);
    expect(idsOf(await encounters.listByAnimal('b'))).toEqual(['draft', 'numbered']);
  });

  it('leaves a visit out of the history of an animal that was taken out of it unseen while somebody else closed it', async () => {
    const { encounters } = await openTestClinic();
    const { rootEncounter, childEncounters } = splitEncounterByAnimal(
      anEncounter({ id: 'visit', animalIds: ['seen', 'mistaken', 'measured'] }),
    );
    // One filled-in value is what sets 'measured' apart from 'mistaken'; neither is among the
    // animals of the stored root.
    const vitalSigns = { measured: { ...createEmptyVitalSigns(), fc: 40 } };
    // The root now names only 'seen', yet the child encounters of all three animals are stored.
    // This is the state left behind when the removal and the closing did not know of each other.
    await encounters.saveMany([{ ...rootEncounter, animalIds: ['seen'], vitalSigns }, ...childEncounters]);

    expect(idsOf(await encounters.listByAnimal('seen'))).toEqual(['visit', 'visit::animal::seen']);
    // Its child encounter is in the table, but the root neither names the animal nor holds vital
    // signs for it.
    expect(idsOf(await encounters.listByAnimal('mistaken'))).toEqual([]);
    // Vital signs on the root are enough to keep the child encounter in the history. The root
    // itself stays out, because its animalIds lack the animal.
    expect(idsOf(await encounters.listByAnimal('measured'))).toEqual(['visit::animal::measured']);
  });

  it('keeps the time at which a line was first entered', async () => {
    const { encounterItems } = await openTestClinic();
    await encounterItems.upsert(anEncounterItem({ id: 'line', createdAt: LAST_YEAR }));

    // LAST_YEAR is not handed over again, so the time expected below has to come from the row that
    // is already stored.
    await encounterItems.upsert(anEncounterItem({ id: 'line', quantity: 2 }));

    expect(await encounterItems.getById('line')).toMatchObject({ quantity: 2, createdAt: LAST_YEAR });
  });

  it('stores of a photo only what belongs to it', async () => {
    const { animals } = await openTestClinic();
    const photo = { fileName: 'a.jpg', mimeType: 'image/jpeg', size: 3, updatedAt: YESTERDAY, content: ' ' };
    const withCaption = { ...photo, storageKey: 'key', caption: 'Estrela' };

    await animals.upsert(anAnimal({ id: 'estrela', photo: withCaption }));

    // Takes content out of the expected value. The caption was never part of photo, so the
    // comparison fails if either of the two reaches the stored row.
    const { content, ...kept } = photo;
    const stored = await getDatabase().animals.get('estrela');
    expect(stored?.photo).toEqual({ ...kept, storageKey: 'key' });
    // The row compared above has no uploadStatus, so it is added on reading.
    expect((await animals.getById('estrela'))?.photo?.uploadStatus).toBe('uploaded');
  });

  it('never gives the number of a deleted prescription again', async () => {
    const { prescriptions } = await openTestClinic();
    for (const [id, prescriptionNumber] of [
      ['first', 'REC-2026-00007'],
      ['second', 'REC-2026-00009'],
      ['old', 'REC-2025-00031'],
      ['imported', 'REC-2026-A'],
    ]) {
      await prescriptions.upsert(normalizePrescription({ id, prescriptionNumber, animalId: 'estrela' }));
    }

    await prescriptions.remove('second');

    // The deleted 'second' is left out before the limit of 2 applies, so it does not use up a
    // place; 'old' is the one cut off.
    expect(idsOf(await prescriptions.listByAnimal('estrela', 2))).toEqual(['first', 'imported']);
    // The deleted 00009 still counts. The suffix A is no number and is passed over, and 31 belongs
    // to another year.
    expect(await prescriptions.maxNumberForYear(2026)).toBe(9);
    expect(await prescriptions.maxNumberForYear(2024)).toBe(0);
  });
});

describe('money', () => {
  it.each<[string, Partial<Charge>[]]>([
    ['one in force', [{ status: 'cancelled' }, { id: 'right', updatedAt: LAST_YEAR }]],
    ['the last changed', [{ updatedAt: YESTERDAY }, { id: 'right' }, { updatedAt: LAST_YEAR }]],
    ['a cancelled one if there is no other', [{ id: 'right', status: 'cancelled' }]],
  ])('lets the charge speak for an encounter that is %s', async (_, known) => {
    // In the first case the charge in force wins in spite of its old updatedAt: status counts
    // before the time of change, which decides only among charges of equal standing.
    const { charges } = await openTestClinic();
    await charges.saveMany(known.map((charge) => aCharge({ ...charge, encounterId: 'visit' })));

    expect((await charges.getByEncounter('visit'))?.id).toBe('right');
    expect(await charges.getByEncounter('other')).toBeUndefined();
  });

  it('orders installments by number and cancels those in force', async () => {
    const { installments } = await openTestClinic();
    await installments.saveMany([
      anInstallment({ id: '1', installmentNumber: 10 }),
      anInstallment({ id: '2', installmentNumber: 2, status: 'cancelled', updatedAt: LAST_YEAR }),
      anInstallment({ id: '3', installmentNumber: 1 }),
      anInstallment({ id: '4', chargeId: 'other' }),
    ]);

    // The time handed over becomes the updatedAt of the installments that this call cancels.
    await installments.cancelByCharge('charge', YESTERDAY);

    // The installment numbers run 1, 2, 10, which is numeric order; compared as text, 10 would
    // come before 2. The one that was cancelled earlier keeps its own updatedAt, so a second
    // cancellation does not touch it.
    expect(await installments.listByCharge('charge')).toMatchObject([
      { id: '3', status: 'cancelled', updatedAt: YESTERDAY },
      { id: '2', status: 'cancelled', updatedAt: LAST_YEAR },
      { id: '1', status: 'cancelled', updatedAt: YESTERDAY },
    ]);
    // An installment of another charge stays open.
    expect(await installments.getById('4')).toMatchObject({ status: 'open' });
  });

  it('keeps the row of a deleted invoice out of every read', async () => {
    const { notasFiscais } = await openTestClinic();
    await notasFiscais.upsert(
      normalizeNotaFiscal({ id: 'nota', chargeId: 'charge', dataEmissao: YESTERDAY }),
    );
    // Both ends of the period equal the time of issue, so this also shows that the bounds are
    // included.
    expect(idsOf(await notasFiscais.listByPeriod(YESTERDAY, YESTERDAY))).toEqual(['nota']);

    await notasFiscais.remove('nota');
    // Removing an unknown id passes without an error and, as the primary keys at the end show,
    // creates no row.
    await notasFiscais.remove('missing');

    expect(await notasFiscais.getById('nota')).toBeUndefined();
    expect(await notasFiscais.listByPeriod(YESTERDAY, YESTERDAY)).toEqual([]);
    expect(await notasFiscais.listByCharge('charge')).toEqual([]);
    expect(await notasFiscais.list()).toEqual([]);
    // Read past the repository: the row itself is still there, and only the reads hide it.
    expect(await getDatabase().notasFiscais.toCollection().primaryKeys()).toEqual(['nota']);
  });
});

it('finds a product by any of its barcodes, and none by a blank one', async () => {
  const { products } = await openTestClinic();
  const alias = { code: '789', source: 'manual' as const, createdAt: YESTERDAY };
  await products.saveMany([aProduct({ id: 'box', eanAliases: [alias] }), aProduct({ id: 'blank' })]);
  // Put into the table directly, as its list has entries that are no alias records. Neither null
  // nor the bare string has a code, so the search must get past them without failing or matching.
  // Its id sorts before 'box', so the search meets this row first.
  await getDatabase()
    .table('products')
    .put({ id: 'a row of an early version', eanAliases: [null, '789'] });

  // The blanks around the code are trimmed, and the match comes from the alias.
  expect(await products.getByEan(' 789 ')).toMatchObject({ id: 'box' });
  // Trims to an empty string, for which getByEan answers before it reads the table.
  expect(await products.getByEan(' ')).toBeUndefined();
});

describe('rights', () => {
  const right = { effect: 'allow', createdAt: YESTERDAY } as const;

  it('lets a code that this version does not know give no right', async () => {
    const { rolePermissions } = await openTestClinic();
    await rolePermissions.bulkUpsert([
      { ...right, id: '1', roleCode: 'gestor', permissionCode: 'backup.record.export' },
      { ...right, id: '2', roleCode: 'gestor', permissionCode: 'tudo' },
    ]);

    // The role of the second row is known, but its permission code is not, and that is enough to
    // leave the row out.
    expect(idsOf(await rolePermissions.listByRoleCodes(['gestor']))).toEqual(['1']);
    // The full list keeps the row in its place with both codes exchanged, even the role code that
    // was known.
    expect((await rolePermissions.list())[1]).toMatchObject({
      roleCode: 'leitura',
      permissionCode: 'dashboard.panel.view',
    });
  });

  it('reads a sign-in of an early version', async () => {
    const { authSessions } = await openTestClinic();
    // This row has no roles, snapshots or policy version. Reading fills them with empty lists and
    // 1, and gives sessionId as id.
    await getDatabase()
      .table('authSessions')
      .put({ key: 'current', sessionId: 'session', userId: 'vet', updatedAt: YESTERDAY });

    expect(await authSessions.readCurrentSession()).toEqual({
      id: 'session',
      userId: 'vet',
      roleCodes: [],
      permissionSnapshot: [],
      scopeSnapshot: [],
      policyVersion: 1,
    });
  });
});

describe('sync', () => {
  it('finds the state of an entity that was recorded by its name and id alone', async () => {
    const { syncRecords } = await openTestClinic();
    const { id } = aClient();
    const state = { id: 'state', entityName: 'clients', entityId: id, updatedAt: YESTERDAY } as const;
    await syncRecords.save({ ...state, syncStatus: 'pending', localRevision: '3' });

    // No idempotency key was saved; the one read back is put together from the entity name, the
    // entity id and the local revision 3.
    expect(await syncRecords.getByEntity('clients', id)).toMatchObject({ idempotencyKey: `clients:${id}:3` });
    // The saved record has only syncStatus, so finding the row by status shows that saving fills
    // that field too.
    expect(await getDatabase().syncRecords.where('status').equals('pending').count()).toBe(1);
  });

  it('sends what waits or failed, once its time has come', async () => {
    const { outbox } = await openTestClinic();
    // The cast lets a case name only the fields that matter to it. All five items share one dedupe
    // key.
    const item = (id: string, known: Partial<OutboxItem>) =>
      ({ id, dedupeKey: 'key', ...known }) as OutboxItem;
    await outbox.putMany([
      item('1', { status: 'synced' }),
      item('2', { status: 'failed', nextRetryAt: YESTERDAY }),
      item('3', { status: 'failed', nextRetryAt: '2026-03-10T13:00:00.001Z' }),
      item('4', { status: 'processing' }),
      item('0', { status: 'pending' }),
    ]);

    const now = '2026-03-10T13:00:00.000Z';
    // Item 0 has no retry time and is due at once, and the time of item 2 has passed. Item 3 is
    // due one millisecond after now, so it has to wait.
    expect(idsOf(await outbox.listProcessable(now))).toEqual(['0', '2']);
    expect(await outbox.countProcessable(now)).toBe(2);
    expect(await outbox.findOpenByDedupeKey('key')).toMatchObject({ id: '0' });
    await outbox.delete('0');
    expect(await outbox.hasProcessable(now)).toBe(true);
    await outbox.delete('2');
    // Item 3 still waits for its time, and the statuses of 1 and 4 are not among those to be sent.
    expect(await outbox.hasProcessable(now)).toBe(false);
  });
});
