import { clinicContainer } from '@tests/support/clinic-container.ts';
import { anAnimal, anEncounter, anEncounterItem } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it } from 'vitest';
import { sumCents } from '@/lib/money.ts';
import {
  buildFinalizePlan,
  createFinalizeForm,
  type FinalizeForm,
  splitIntoLines,
} from '../model/finalize-plan.ts';

const { encounterWorkspace, encountersUseCases } = clinicContainer;
const by = {
  actor: { id: 'user_vet', login: 'vet' },
  userPermissions: ['atendimentos.finalize.execute', 'atendimentos.status.revert'],
};

let clinic: Awaited<ReturnType<typeof openTestClinic>>;
beforeEach(async () => {
  clinic = await openTestClinic();
  await clinic.encounters.upsert(anEncounter({ id: 'visit', status: 'in_progress', animalIds: ['star'] }));
  await clinic.animals.upsert(anAnimal({ id: 'star' }));
  await addLine('line', 100);
});

async function addLine(id: string, price: number) {
  const amounts = { quantity: 1, unitPrice: price, totalPrice: price };
  await clinic.encounterItems.upsert(
    anEncounterItem({ id, encounterId: 'visit', type: 'service', ...amounts }),
  );
}

/** As the dialog does: the plan is made for what is shown, then sent. */
async function finalize(total: number, change: Partial<FinalizeForm>) {
  const reviewed = { total, ...(await encountersUseCases.loadAlreadyPaid.execute('visit', total)) };
  const form = { ...createFinalizeForm(), ...change };
  const plan = buildFinalizePlan(form, reviewed, splitIntoLines(form, reviewed), new Date().toISOString());
  const before = await countReceived();
  const result = await encounterWorkspace.finalizeVisit.execute({
    ...by,
    encounterId: 'visit',
    reviewed,
    plan,
    form,
    kmRate: 0,
  });
  return { plan, result, booked: ((await countReceived()) - before) / 100 };
}

async function countReceived(): Promise<number> {
  return sumCents((await clinic.payments.list()).map(({ amount }) => amount));
}

it.each<[string, Partial<FinalizeForm>, number]>([
  ['a PIX of today', {}, 100],
  ['part of it', { paymentType: 'cash_sale', receivedPart: 40 }, 40],
  ['a card that is charged now', { method: 'credit_card', receivesNow: true }, 100],
  ['two installments, one of them due', { billingType: 'installment', installmentsCount: 2 }, 50],
])('books what the review promised: %s', async (_, change, received) => {
  const { plan, result, booked } = await finalize(100, change);
  expect(result.success).toBe(true);
  expect([plan.receivedNow, booked]).toEqual([received, received]);
});

it('asks for the difference only when a paid visit is corrected', async () => {
  await finalize(100, { paymentType: 'cash_sale', receivedPart: 40 });
  await encountersUseCases.transitionEncounterStatus.execute({
    ...by,
    encounterId: 'visit',
    target: 'in_progress',
    reason: 'Correção',
  });
  await addLine('forgotten', 20);
  const { plan, booked } = await finalize(120, { paymentType: 'cash_sale', receivedPart: 30 });
  expect(plan).toMatchObject({ receivedNow: 30, openAmount: 50 });
  expect(booked).toBe(30);
  expect(await clinic.charges.listByEncounter('visit')).toMatchObject([
    { totalAmount: 120, paidAmount: 70, status: 'partial' },
  ]);
});

it('stops where somebody added a line after the review', async () => {
  await addLine('colleague', 20);
  const { result, booked } = await finalize(100, {});
  expect(result).toMatchObject({
    success: false,
    message: expect.stringMatching(/^O total mudou para R\$\s120,00\. Confira e finalize de novo\.$/),
  });
  expect(booked).toBe(0);
});

it('charges a line that comes in while the visit is finalised, or refuses it', async () => {
  // Wherever between two readings of the store it comes.
  for (let delay = 0; delay < 30; delay += 1) {
    clinic = await openTestClinic();
    await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
    await addLine('line', 100);
    const item = anEncounterItem({ id: 'late', encounterId: 'visit', unitPrice: 20, totalPrice: 20 });
    const [{ result }, added] = await Promise.all([
      finalize(100, {}),
      waitTurns(delay).then(() => encountersUseCases.mutateEncounterItem.addItem({ item })),
    ]);
    expect([result.success, added.success], `after ${delay} turns`).not.toEqual([true, true]);
  }
});

async function waitTurns(count: number): Promise<void> {
  for (let turn = 0; turn < count; turn += 1) await new Promise((resolve) => setImmediate(resolve));
}

it('bills the owners of a single animal, each for their share', async () => {
  const share = (clientId: string, percent: number) => ({ clientId, clientName: clientId, percent });
  await clinic.animals.upsert(anAnimal({ id: 'star', ownerShares: [share('ana', 60), share('rui', 40)] }));
  await finalize(100, { method: 'credit_card' });
  const charges = await clinic.charges.listByEncounter('visit');
  expect(charges.map(({ clientId, totalAmount }) => [clientId, totalAmount]).sort()).toEqual([
    ['ana', 60],
    ['rui', 40],
  ]);
});
