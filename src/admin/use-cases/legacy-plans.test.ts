/*
 * Runs repair plans and financial plans on a test clinic and checks what they leave in its stores.
 * `openImportedClinic` wraps the two use cases as `repair` and `bill`, which complete a partial
 * plan, fail the test on an unsuccessful answer and otherwise hand back the result; `readBill` and
 * `namesOfLines` read the stored rows afterwards. The records that a plan refers to by id are
 * seeded first. Some tests run a plan twice, to compare a simulation with the real run or to show
 * that a repeat doubles nothing.
 */
import {
  aCharge,
  anAnimal,
  anEncounter,
  anEncounterItem,
  anInstallment,
  aPayment,
} from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { describe, expect, it, vi } from 'vitest';
import { createBatchClose } from '@/finance/model/batch-close.ts';
import type { LegacyReceivable } from '../model/legacy-financial-plan.ts';
import type { LegacyRepairPlan } from '../model/legacy-repair-plan.ts';

const userPermissions = ['backup.migration.execute'];

/**
 * Without `as const` the type would widen to a plain string and no longer fit a plan's line.
 */
function aLine(catalogItemName: string, unitPrice = 100) {
  return {
    type: 'service' as const,
    catalogItemId: 's',
    catalogItemName,
    quantity: 1,
    unitPrice,
    animalId: null,
  };
}

async function openImportedClinic() {
  vi.spyOn(console, 'warn').mockReturnValue();
  const clinic = await openTestClinic();
  const { repairMarendoImport, applyMarendoFinancialPlan } = clinic.migrationUseCases;
  return {
    ...clinic,
    // `known` is spread last, so a test names just the lists it needs. `expect.fail` throws, which
    // leaves the successful result as the only return type.
    async repair(known: Partial<LegacyRepairPlan>, dryRun = false) {
      const plan = { planId: 'reparo-1', fixes: [], merges: [], creates: [], ...known };
      const answer = await repairMarendoImport.execute({ plan, dryRun, userPermissions });
      return answer.success ? answer.result : expect.fail(answer.message);
    },
    async bill(known: Partial<LegacyReceivable>, dryRun = false) {
      // By default one open visit of 100 with nothing paid and no installments. The client id is
      // not the one that the charge ends up with.
      const entry: LegacyReceivable = {
        encounterId: 'visit',
        encounterNumber: '',
        clientId: 'client_merged',
        clientName: 'Ana S.',
        totalAmount: 100,
        paidAmount: 0,
        status: 'open',
        dueAt: '2026-04-10',
        ...known,
      };
      const plan = { planId: 'financeiro-1', entries: [entry] };
      const answer = await applyMarendoFinancialPlan.execute({ plan, dryRun, userPermissions });
      return answer.success ? answer.result : expect.fail(answer.message);
    },
    // `entries[0]?.chargeId` may be undefined; the default turns that into an empty id.
    async readBill(chargeId = '') {
      return {
        charge: await clinic.charges.getById(chargeId),
        installments: await clinic.installments.listByCharge(chargeId),
        payments: await clinic.payments.listByCharge(chargeId),
      };
    },
    namesOfLines: async (encounterId: string) =>
      (await clinic.encounterItems.listByEncounter(encounterId)).map((line) => line.catalogItemName),
  };
}

describe('a repair plan', () => {
  it('lets each entry start from what the earlier ones left, and simulates the same', async () => {
    const clinic = await openImportedClinic();
    await clinic.encounters.saveMany([
      anEncounter({ id: 'kept', animalIds: [] }),
      anEncounter({ id: 'copy', locationNote: 'Baia 3' }),
    ]);
    await clinic.encounterItems.saveMany([
      anEncounterItem({ encounterId: 'kept', catalogItemName: 'Antigo' }),
      anEncounterItem({ encounterId: 'copy', catalogItemName: 'Da cópia' }),
    ]);
    await clinic.animals.upsert(anAnimal({ id: 'estrela', breed: 'Mangalarga', coat: '', birthDate: '' }));
    // The entries build on each other: `kept` is fixed twice, `copy` gains a line and is then
    // merged away, and the second merge wants to keep the visit that the first one dropped.
    const plan: Partial<LegacyRepairPlan> = {
      fixes: [
        { encounterId: 'kept', kmRidden: 40, items: [aLine('Primeira versão')] },
        { encounterId: 'kept', encounterDate: '2025-03-10', items: [aLine('Consulta')] },
        { encounterId: 'copy', addItems: [aLine('Nova na cópia')] },
        { encounterId: 'elsewhere' },
      ],
      merges: [
        { keepEncounterId: 'kept', dropEncounterIds: ['copy', 'gone'], fix: { animalIds: ['estrela'] } },
        { keepEncounterId: 'copy', dropEncounterIds: ['kept'], fix: {} },
      ],
      animalEnrichments: [
        { animalId: 'estrela', coat: 'Tordilha', breed: 'Árabe' },
        { animalId: 'estrela', birthDate: '2019-10-01' },
      ],
    };

    const simulated = await clinic.repair(plan, true);
    // A simulation queues nothing and records nothing.
    expect([await clinic.outbox.listAll(), await clinic.audit.list()]).toEqual([[], []]);
    // The line counts compare the beginning with the end: `Antigo` and `Da cópia` are the 2
    // removed, `Consulta` the 1 written. `Primeira versão` and `Nova na cópia` come and go within
    // the plan and count nowhere. `copy` is reported as not found because of the second merge,
    // while the unknown `gone` isn't listed at all.
    expect(simulated).toMatchObject({
      encountersFixed: 2,
      encountersMerged: 1,
      duplicatesRemoved: 1,
      itemsRewritten: 1,
      itemsRemoved: 2,
      kmRestored: 1,
      animalsLinked: 1,
      animalsEnriched: 2,
      skippedNotFound: ['elsewhere', 'copy'],
    });

    // Strict equality: apart from `dryRun`, the simulation must have foretold the whole result.
    // The kilometres of the first fix outlast the second, which doesn't mention them.
    expect(await clinic.repair(plan)).toEqual({ ...simulated, dryRun: false });
    expect(await clinic.encounters.getById('kept')).toMatchObject({
      kmRidden: 40,
      encounterDate: '2025-03-10',
      animalIds: ['estrela'],
    });
    // The dropped visit stays as a row marked deleted, and its own note is kept in front of the
    // added one.
    expect(await clinic.encounters.getById('copy')).toMatchObject({
      deletedAt: expect.any(String),
      locationNote: expect.stringMatching(
        /^Baia 3 \| Cópia gerada .* consolidada em kept \(plano reparo-1\)/,
      ),
    });
    expect([await clinic.namesOfLines('kept'), await clinic.namesOfLines('copy')]).toEqual([
      ['Consulta'],
      [],
    ]);
    // Enrichment fills empty fields: the coat and the birth date are taken over, but the breed
    // that was already known wins over `Árabe`.
    expect(await clinic.animals.getById('estrela')).toMatchObject({
      breed: 'Mangalarga',
      coat: 'Tordilha',
      birthDate: '2019-10-01',
    });
    // One audit event covers the whole plan, however many records it changed.
    expect(await clinic.audit.list()).toMatchObject([{ eventType: 'migration.marendo.repaired' }]);
  });

  it('creates a missing visit once, and replaces its lines the next time', async () => {
    const clinic = await openImportedClinic();
    // The fixed id is what lets the second run find the visit that the first one made.
    const creation = {
      id: 'new',
      encounterNumber: 'ATD-2025-00001',
      clientId: 'client_ana',
      clientName: 'Ana Souza',
      encounterDate: '2025-03-10',
      animalIds: ['estrela'],
      animalNames: ['Estrela'],
      chiefComplaint: 'Cólica',
      clinicalNarrative: '',
      kmRidden: 12,
      kmRateApplied: 2.5,
      items: [aLine('Consulta')],
    };
    expect(await clinic.repair({ creates: [creation] })).toMatchObject({
      encountersCreated: 1,
      kmRestored: 1,
    });
    const again = await clinic.repair({ creates: [creation] });
    // The old line is removed and the new one written, so the visit still has one line and not
    // two.
    expect(again).toMatchObject({ encountersCreated: 0, itemsRemoved: 1, itemsRewritten: 1 });
    // A created visit counts as completed on the day it took place, not on the day of the repair.
    expect(await clinic.encounters.getById('new')).toMatchObject({
      status: 'completed',
      completedAt: '2025-03-10',
      clinicalRecord: { chiefComplaint: 'Cólica' },
    });
    expect(await clinic.namesOfLines('new')).toEqual(['Consulta']);
  });

  it('leaves nothing behind when it fails half-way', async () => {
    const clinic = await openImportedClinic();
    await clinic.encounters.upsert(anEncounter({ id: 'kept' }));
    // The audit event fails after the visit has been changed, so the kilometres must fall back to
    // 0 with the rest of the transaction.
    vi.spyOn(clinic.audit, 'append').mockRejectedValue(new Error('Disco cheio'));
    await expect(clinic.repair({ fixes: [{ encounterId: 'kept', kmRidden: 40 }] })).rejects.toThrow('Disco');
    expect(await clinic.encounters.getById('kept')).toMatchObject({ kmRidden: 0 });
  });
});

describe('a financial plan', () => {
  it('bills an imported visit to its client of today, with a payment for each installment received', async () => {
    const clinic = await openImportedClinic();
    await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
    // Given out of order so that the sorting shows. As text, `2025-06-10` is greater than its own
    // prefix `2025-06`, so June is unpaid while April and May are paid, 200 in all.
    const installments = ['2025-06-10', '2025-04-10', '2025-05-10'].map((dueAt) => ({
      amount: 100,
      dueAt,
      paid: dueAt < '2025-06',
      paidAt: dueAt,
      method: 'pix',
    }));
    const entry = { totalAmount: 300, paidAmount: 200, status: 'partial' as const, installments };

    // The simulation reports the charge and its 300 but stores no charge.
    expect(await clinic.bill(entry, true)).toMatchObject({ created: 1, totalApplied: 300 });
    expect(await clinic.charges.count()).toBe(0);

    const { entries } = await clinic.bill(entry);
    const id = entries[0]?.chargeId;
    // Installments are numbered by due date, so `inst:1` is April although June came first in the
    // plan. The plan said `client_merged`, yet the charge belongs to `client_ana`.
    expect(await clinic.readBill(id)).toMatchObject({
      charge: { clientId: 'client_ana', status: 'partial', paidAmount: 200, billingType: 'installment' },
      installments: [
        { id: `${id}:inst:1`, dueAt: '2025-04-10', status: 'paid' },
        { dueAt: '2025-05-10', status: 'paid' },
        { dueAt: '2025-06-10', status: 'open', paidAmount: 0 },
      ],
      payments: [
        { id: `${id}:pay:1`, amount: 100, method: 'pix', createdAt: expect.any(String) },
        { id: `${id}:pay:2`, amount: 100 },
      ],
    });
    // The visit already has its charge, so the same entry is skipped and not billed again.
    expect(await clinic.bill(entry)).toMatchObject({ created: 0, skipped: 1 });
  });

  it('shows what was paid of a single installment', async () => {
    const clinic = await openImportedClinic();
    await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
    // Without a list of installments the total of 100 becomes a single one, and the 40 shows on it
    // as a partial payment. The method falls back to `cash` because the entry names none.
    const { entries } = await clinic.bill({ paidAmount: 40, status: 'partial', paidAt: '2026-03-01' });
    expect(await clinic.readBill(entries[0]?.chargeId)).toMatchObject({
      charge: { status: 'partial', paidAmount: 40 },
      installments: [{ status: 'partial', paidAmount: 40 }],
      payments: [{ amount: 40, method: 'cash', receivedAt: '2026-03-01' }],
    });
  });

  it('takes up a cancelled charge, and counts the money that it holds', async () => {
    const clinic = await openImportedClinic();
    const charge = { id: 'old', encounterId: 'visit', idempotencyKey: 'k' };
    await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
    await clinic.charges.upsert(
      aCharge({ ...charge, total: 150, status: 'cancelled', cancelledAt: '2026-01-01' }),
    );
    await clinic.installments.upsert(anInstallment({ id: 'earlier', chargeId: 'old', amount: 150 }));
    // The charge holds 30 + 50 - 50 = 30. The reversal cancels the payment it points to, but both
    // rows stay.
    await clinic.payments.saveMany([
      aPayment({ id: 'kept', chargeId: 'old', amount: 30 }),
      aPayment({ id: 'old:pay:1', chargeId: 'old', amount: 50 }),
      aPayment({
        id: 'r',
        chargeId: 'old',
        amount: -50,
        entryType: 'reversal',
        reversalOfPaymentId: 'old:pay:1',
      }),
    ]);

    // The plan says 100 paid and 30 is there, so 70 is missing.
    expect(await clinic.bill({ paidAmount: 100, status: 'paid', paidAt: '2026-03-01' })).toMatchObject({
      updated: 1,
      entries: [{ chargeId: 'old' }],
    });
    const { charge: billed, installments, payments } = await clinic.readBill('old');
    expect(billed).toMatchObject({ status: 'paid', paidAmount: 100, totalAmount: 100, cancelledAt: null });
    // The installment of 150 is cancelled rather than deleted, and a new one takes its place.
    expect(installments.map(({ id, status }) => [id, status])).toEqual([
      ['earlier', 'cancelled'],
      ['old:inst:1', 'paid'],
    ]);
    // The new payment is `old:pay:2`, since `old:pay:1` is taken and must not be overwritten. The
    // rows now add up to the 100 of the plan.
    expect(payments.map(({ id, amount }) => [id, amount])).toEqual([
      ['kept', 30],
      ['old:pay:1', 50],
      ['old:pay:2', 70],
      ['r', -50],
    ]);
  });

  it('leaves alone what a batch already bills, and says which visits are missing', async () => {
    const clinic = await openImportedClinic();
    // The visit has not been stored yet, so the entry comes back as an error with its reason, and
    // the plan as a whole still succeeds.
    await clinic
      .bill({})
      .then(({ entries }) =>
        expect(entries).toMatchObject([
          { action: 'error', reason: 'Atendimento não encontrado neste dispositivo.' },
        ]),
      );
    // The visit points to the batch, and the batch and the charge of 500 point to each other. A
    // charge of its own would bill the visit a second time.
    await clinic.encounters.upsert(
      anEncounter({ id: 'visit', batchCloseGroupId: 'batch', status: 'batch_finalized' }),
    );
    await clinic.charges.upsert(aCharge({ id: 'shared', batchCloseId: 'batch', total: 500 }));
    await clinic.batchCloses.upsert({
      ...createBatchClose({
        id: 'batch',
        batchNumber: 'L-1',
        clientId: 'client_ana',
        clientName: 'Ana Souza',
        encounterIds: ['visit'],
        totalAmount: 500,
        idempotencyKey: 'b',
        executedByUserId: 'u',
        now: '2026-03-01T12:00:00.000Z',
      }),
      chargeId: 'shared',
    });
    // The skipped entry names the shared charge, so the reader can find where the visit is billed.
    expect(await clinic.bill({})).toMatchObject({ skipped: 1, entries: [{ chargeId: 'shared' }] });
  });

  it('bills a visit wholly or not at all', async () => {
    const clinic = await openImportedClinic();
    await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
    // Fails once, and by then the charge and its installment may already be written; both must be
    // gone afterwards.
    vi.spyOn(clinic.payments, 'upsert').mockRejectedValueOnce(new Error('Disco cheio'));
    const paid = { paidAmount: 100, status: 'paid' as const, paidAt: '2026-03-01' };
    // Unlike a repair plan, which rejects as a whole, a failing visit is counted and reported in
    // its entry.
    expect(await clinic.bill(paid)).toMatchObject({ errors: 1, entries: [{ reason: 'Disco cheio' }] });
    expect([await clinic.charges.count(), await clinic.installments.count()]).toEqual([0, 0]);
    // The retry creates the charge instead of skipping the visit, which shows that no trace of the
    // first attempt stands in its way.
    expect(await clinic.bill(paid)).toMatchObject({ created: 1 });
  });
});
