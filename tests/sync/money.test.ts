/*
 * Checks that money taken or paid on devices that are offline adds up once they sync. The first
 * test lets a simulated reception work at random from a seed; the others play one conflict each
 * with fixed amounts. All follow the same course: a common state is synced, the devices act apart,
 * they sync again, and what they show is compared with what is owed and with each other.
 */
import { expect, it } from 'vitest';
import { normalizePayableTitle } from '@/finance/model/payable-title.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { SeededRandom } from '../support/clinic/random.ts';
import { chooseSeeds } from '../support/clinic/seeds.ts';
import { aUserWho } from '../support/records.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

const SEEDS = chooseSeeds('FINANCE_TEST_SEEDS', 4);

type Work = 'bill' | 'pay' | 'useCredit' | 'reverse';

/** Gives what happened. */
async function work(device: Device, seed: number, steps: number, events: readonly Work[]): Promise<string[]> {
  // The reception is built inside the callback, from the classes that the device hands over, so
  // only the plain seed is passed in.
  const told = await device.run(async ({ container, Reception, SeededRandom: Random }) => {
    const reception = new Reception(container, new Random(seed));
    for (let step = 0; step < steps; step += 1) await reception.step(events);
    return reception.told;
  });
  return (told ?? []).map((each) => `${device.name} ${each}`);
}

/** What the device's receivables show, and where they ask for something else than is owed, or the dashboard errs. */
function read(device: Device) {
  // Rows keep the order in which the pages show them, so devices that agree on amounts but not on
  // order count as different.
  return device.run(async ({ container, findWrongDebts, findWrongReceipts }) => {
    const rows: unknown[] = [];
    for await (const page of container.financeiroUseCases.receivables.pages())
      rows.push(...page.map(({ id, paidAmount, remaining, status }) => [id, paidAmount, remaining, status]));
    const debts = await findWrongDebts(container, { asShown: true });
    return { rows, wrong: [...debts, ...(await findWrongReceipts(container))] };
  });
}

it.each(SEEDS)('devices that took payments offline agree on what is owed, seed %i', async (seed) => {
  const random = new SeededRandom(seed);
  const { a, b, syncAll } = await meetThreeDevices();
  // Only a writes bills, and they are synced first, so that both devices then work on the same
  // debts.
  const told = await work(a, random.between(1, 1e6), 4, ['bill']);
  await syncAll(a, b);
  for (let day = 0; day < 3; day += 1) {
    for (const device of [a, b])
      told.push(...(await work(device, random.between(1, 1e6), 6, ['pay', 'useCredit', 'reverse'])));
    await syncAll(a, b);
    const [shownByA, shownByB] = [await read(a), await read(b)];
    // On failure the message lists all that happened so far, device by device, to show how the
    // debt came about.
    expect(shownByA?.wrong, told.join('\n')).toEqual([]);
    expect(shownByB, told.join('\n')).toEqual(shownByA);
  }
});

/**
 * Holds every permission of the catalogue, so that none of these is wanting in the steps below.
 */
const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

/**
 * Called twice for the same visit: first for 300, then for 500 after it was reopened.
 */
function bill(device: Device, amount: number) {
  return device.run(({ container }) =>
    container.encountersUseCases.finalizeEncounter.execute({
      ...by,
      encounterId: 'visit',
      paymentMethod: 'bank_transfer',
      settlementMode: 'manual',
      installments: [{ amount, dueAt: '2026-04-10' }],
      notes: '',
    }),
  );
}

it.each(['the correction', 'the payment'])(
  'a bill corrected in the stable and paid at the office keeps both, when %s is sent first',
  async (first) => {
    const { a: stable, b: office, syncAll } = await meetThreeDevices();
    await stable.run(({ container, anEncounter }) =>
      container.encounters.upsert(anEncounter({ id: 'visit' })),
    );
    await bill(stable, 300);
    await syncAll(stable, office);

    // The visit must go back to in_progress before it can be billed anew. The office hears nothing
    // of this yet.
    await stable.run(({ container }) =>
      container.encountersUseCases.transitionEncounterStatus.execute({
        ...by,
        encounterId: 'visit',
        target: 'in_progress',
        reason: 'Correção',
      }),
    );
    await bill(stable, 500);
    const paid = await office.run(async ({ container }) => {
      // The office still sees the charge over 300 and pays it in full.
      const [charge] = await container.charges.list();
      return container.financeiroUseCases.registerChargePayment.execute({
        chargeId: charge?.id ?? '',
        amount: 300,
        method: 'pix',
        receivedAt: '',
        notes: '',
        user,
      });
    });
    expect(paid).toMatchObject({ success: true });

    // The order of the arguments decides whose changes go first; the outcome must not depend on
    // it.
    await syncAll(...(first === 'the payment' ? [office, stable] : [stable, office]));
    for (const device of [stable, office])
      expect(await read(device)).toMatchObject({
        rows: [[expect.anything(), 300, 200, 'partial']],
        wrong: [],
      });
  },
);

it('counts what two devices paid offline on a bill of a supplier, but never more than it asks for', async () => {
  const { a, b, syncAll } = await meetThreeDevices();
  await a.run(async ({ container }) => {
    const bill = { supplierName: 'Luz', issuedAt: '', dueAt: '2026-03-10', amount: 100, notes: '' };
    const { createPayableTitle } = container.contasPagarUseCases;
    await createPayableTitle.execute({ payable: { ...bill, description: 'one' } });
    await createPayableTitle.execute({ payable: { ...bill, description: 'other' } });
  });
  await syncAll(a, b);
  for (const device of [a, b]) {
    await device.run(async ({ container }) => {
      // The description given above is looked up as invoiceNumber here. Both devices pay both
      // bills, 40 on the one and 60 on the other.
      for (const { id: titleId, invoiceNumber } of await container.payableTitles.list()) {
        const amount = invoiceNumber === 'one' ? '40' : '60';
        const form = { amount, method: 'pix', receivedAt: '2026-03-10', notes: '' };
        await container.contasPagarUseCases.settlePayableTitle.execute({ titleId, form });
      }
    });
  }
  await syncAll(a, b);
  const [titles, others] = [a, b].map((device) =>
    device.run(({ container }) => container.payableTitles.list()),
  );
  const paid = (await titles)?.map(({ invoiceNumber, paidAmount, status }) => [
    invoiceNumber,
    paidAmount,
    status,
  ]);
  // On the first bill 40 + 40 = 80 leaves it partial. On the other 60 + 60 = 120 is more than the
  // 100 owed, so the paid amount stops at 100.
  expect(paid?.sort()).toEqual([
    ['one', 80, 'partial'],
    ['other', 100, 'paid'],
  ]);
  // In another order they would send each other the payments for ever.
  expect(await others).toEqual(await titles);
});

it('keeps what was paid to a supplier while another device cancelled the bill', async () => {
  const { a, b, syncAll } = await meetThreeDevices();
  const titleId = await a.run(async ({ container }) => {
    const payable = {
      supplierName: 'Luz',
      description: 'Julho',
      issuedAt: '',
      dueAt: '2026-03-10',
      amount: 100,
      notes: '',
    };
    const answer = await container.contasPagarUseCases.createPayableTitle.execute({ payable });
    return answer.success ? answer.title.id : '';
  });
  await syncAll(a, b);
  // b pays 40 while the bill still stands there; the cancellation on a follows without knowledge
  // of it.
  await b.run(async ({ container }) => {
    const form = { amount: '40', method: 'pix', receivedAt: '2026-03-10', notes: '' };
    await container.contasPagarUseCases.settlePayableTitle.execute({ titleId: titleId ?? '', form });
  });
  a.clockError = 60_000;
  // The status is written straight to the record, not through a use case.
  await a.run(({ records }) =>
    records.payableTitles.change(titleId ?? '', (title) => ({
      ...normalizePayableTitle(title),
      status: 'cancelled',
    })),
  );
  await syncAll(a, b);
  for (const device of [a, b]) {
    const [title] = (await device.run(({ container }) => container.payableTitles.list())) ?? [];
    // Neither write simply replaces the other: the 40 stay on the title, and it ends as blocked
    // rather than cancelled on both devices.
    expect(title).toMatchObject({ paidAmount: 40, lastPaymentMethod: 'pix', status: 'blocked' });
  }
});
