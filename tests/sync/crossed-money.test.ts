/*
 * Has two devices work on the same visit's bill apart from each other, and checks that the money
 * adds up once they have synced. `openBills` prepares a visit for each pair in `CASES`, each
 * device carries out its entry of `WORK`, and `listBills` and `readCredit` read the outcome. A
 * visit's id is made of the names of the two works and doubles as its client's id, which is how
 * results are matched to cases. The tests below the table deal with what one visit and one client
 * can't show: batches of two visits and bills split between owners.
 */
import { expect, it } from 'vitest';
import { sumAvailableClientCredit } from '@/finance/model/client-credit-rules.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import type { OwnerShare } from '@/patients/model/animal.ts';
import { aUserWho } from '../support/records.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

type Container = Parameters<Parameters<Device['run']>[0]>[0]['container'];

/**
 * Holds every permission in the catalog, so a refusal can't come from a missing right.
 */
const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
/**
 * The visit use cases take the actor and the permissions separately, while those for charges and
 * payments take the whole user.
 */
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

/** What somebody does with a visit's bill over R$ 300. Each visit has a client of its own, of the same name. */
const WORK = {
  pay: (clinic: Container, visit: string) => pay(clinic, visit, 100),
  payTooMuch: (clinic: Container, visit: string) => pay(clinic, visit, 350),
  // Gives back the first payment listed for the charge, so one has to exist. `openBills` sees to
  // that with a payment of 50.
  async giveBack({ payments, financeiroUseCases }: Container, visit: string) {
    const [payment] = await payments.listByCharge(`charge_${visit}`);
    const paymentId = payment?.id ?? '';
    return financeiroUseCases.removeChargePayment.execute({ chargeId: `charge_${visit}`, paymentId, user });
  },
  async cancel({ financeiroUseCases }: Container, visit: string) {
    return financeiroUseCases.cancelCharge.execute({ chargeId: `charge_${visit}`, user });
  },
  // Both devices spend the same credit of 60. It may count only once, so the bill of 300 ends with
  // 60 paid and 240 open, not with 120 paid.
  async useCredit({ financeiroUseCases }: Container, visit: string) {
    return financeiroUseCases.applyClientCredit.execute({ chargeId: `charge_${visit}`, user });
  },
  /** The client paid the same twice on one day, and got one of the two back. */
  async closeBatchOfTwins(clinic: Container, visit: string) {
    // Two payments that agree in client, day and amount are told apart only as entries. One is
    // given back, so 100 remains, and with the stable's 100 the batch must show 200 paid.
    for (const receivedAt of ['2026-03-10', '2026-03-10']) await pay(clinic, visit, 100, receivedAt);
    await WORK.giveBack(clinic, visit);
    return WORK.closeBatch(clinic, visit);
  },
  // The new bill is 250 + 250 = 500. The 100 that the stable took on the old one must count
  // towards it, leaving 400 open.
  async billMore(clinic: Container, visit: string) {
    await reopen(clinic, visit);
    return bill(clinic, visit, [250, 250]);
  },
  // Beside `giveBack` the 50 paid earlier is gone, so the whole 40 is open. Beside `billMore` this
  // is the stable's work and the later one, so its 40 stands and not the 500.
  async billLess(clinic: Container, visit: string) {
    await reopen(clinic, visit);
    return bill(clinic, visit, [40]);
  },
  // The visit was billed in `openBills`, so it is reopened before it can go into a batch.
  async closeBatch(clinic: Container, visit: string) {
    await reopen(clinic, visit);
    return closeBatch(clinic, [visit]);
  },
};

const CASES: readonly {
  office: keyof typeof WORK;
  stable: keyof typeof WORK;
  /** Total, paid and open, of each bill that is asked for. */
  bills: readonly (readonly number[])[];
  /** Of the client, in the end. */
  credit?: number;
}[] = [
  { office: 'cancel', stable: 'pay', bills: [[300, 100, 200]] },
  { office: 'closeBatch', stable: 'pay', bills: [[300, 100, 200]] },
  { office: 'closeBatchOfTwins', stable: 'pay', bills: [[300, 200, 100]] },
  { office: 'closeBatch', stable: 'payTooMuch', bills: [[300, 300, 0]], credit: 50 },
  { office: 'billLess', stable: 'giveBack', bills: [[40, 0, 40]] },
  { office: 'billMore', stable: 'pay', bills: [[500, 100, 400]] },
  { office: 'billMore', stable: 'billLess', bills: [[40, 0, 40]] },
  { office: 'useCredit', stable: 'useCredit', bills: [[300, 60, 240]] },
];

/**
 * What exceeds the bill becomes credit: 350 on a bill of 300 pays it in full and leaves the client
 * 50.
 */
function pay({ financeiroUseCases }: Container, visit: string, amount: number, receivedAt = '') {
  return financeiroUseCases.registerChargePayment.execute({
    chargeId: `charge_${visit}`,
    amount,
    overpaymentAction: 'create_credit',
    method: 'pix',
    receivedAt,
    notes: '',
    user,
  });
}

function reopen({ encountersUseCases }: Container, encounterId: string) {
  const reopening = { ...by, encounterId, target: 'in_progress', reason: 'Correção' } as const;
  return encountersUseCases.transitionEncounterStatus.execute(reopening);
}

/**
 * Sends each visit to the batch first and then closes them as one. The single installment is fixed
 * at 300, so the visits given must come to that: one of 300, or two of 150.
 */
async function closeBatch({ encountersUseCases }: Container, encounterIds: string[]) {
  for (const encounterId of encounterIds)
    await encountersUseCases.sendEncounterToBatch.execute({ ...by, encounterId });
  return encountersUseCases.batchClose.execute({
    ...by,
    encounterIds,
    installments: [{ amount: 300, dueAt: '2026-04-20' }],
    paymentMethod: 'pix',
  });
}

/**
 * The amounts decide what is owed, and not the price of the items: a visit with an item of 300
 * that is billed `[40]` owes 40. With owner shares the bill is split into one for each owner.
 */
function bill(
  { encountersUseCases }: Container,
  encounterId: string,
  amounts: readonly number[],
  ownerShares: readonly OwnerShare[] = [],
) {
  return encountersUseCases.finalizeEncounter.execute({
    ...by,
    encounterId,
    ownerShares,
    paymentMethod: 'bank_transfer',
    settlementMode: 'manual',
    installments: amounts.map((amount) => ({ amount, dueAt: '2026-04-10' })),
    notes: '',
  });
}

async function openBills(device: Device): Promise<void> {
  await device.run(async ({ container, records, anEncounter, anEncounterItem }) => {
    for (const { office, stable } of CASES) {
      const visit = `${office} ${stable}`;
      // The credit has to come from somewhere, so this case gets an earlier visit of the same
      // client.
      const ids = office === 'useCredit' ? [visit, `earlier ${visit}`] : [visit];
      for (const id of ids) {
        await records.encounters.change(id, () => anEncounter({ id, clientId: visit }));
        const item = anEncounterItem({ encounterId: id, unitPrice: 300, totalPrice: 300 });
        await records.encounterItems.put(item);
        await bill(container, id, [150, 150]);
      }
      // Paying 360 on the earlier bill of 300 leaves the 60 of credit that both devices will try
      // to use.
      if (ids[1]) await pay(container, ids[1], 360);
      if (stable === 'giveBack') await pay(container, visit, 50);
    }
  });
}

function listBills(device: Device) {
  return device.run(async ({ container, findWrongDebts }) => {
    const bills: Record<string, number[][]> = {};
    for await (const page of container.financeiroUseCases.receivables.pages()) {
      for (const { clientId, encounterId, totalAmount, paidAmount, remaining } of page) {
        // The earlier visit exists only to provide credit and would add a bill that `CASES`
        // doesn't list. A charge without a visit id is kept.
        if (encounterId?.startsWith('earlier')) continue;
        // Grouped by client and not by visit, because a batch or a split bill doesn't match one
        // visit. Each entry holds total, paid and open, in the order used in `CASES`.
        bills[clientId] = [...(bills[clientId] ?? []), [totalAmount, paidAmount, remaining]];
      }
    }
    return { bills, wrong: await findWrongDebts(container, { asShown: true }) };
  });
}

function readCredit(device: Device, clientId: string) {
  return device.run(async ({ container }) =>
    sumAvailableClientCredit(await container.clientCredits.listByClient(clientId)),
  );
}

it.each(['office', 'stable'])(
  'no money vanishes or doubles when two devices worked on one bill, and the %s sends first',
  async (first) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    await openBills(office);
    await syncAll(office, stable);
    // Whatever the stable does is later.
    stable.clockError = 60_000;
    // The office comes first and the stable second, to agree with the clock that was just set
    // ahead.
    for (const [name, device] of Object.entries({ office, stable })) {
      await device.run(async ({ container }) => {
        for (const each of CASES) {
          const work = WORK[name === 'office' ? each.office : each.stable];
          // Both works must be accepted, since neither device knows of the other yet. A refusal
          // would otherwise look like a merge that went well.
          expect(await work(container, `${each.office} ${each.stable}`)).toMatchObject({ success: true });
        }
      });
    }
    await syncAll(...(first === 'office' ? [office, stable] : [stable, office]));

    const bills = Object.fromEntries(CASES.map((each) => [`${each.office} ${each.stable}`, each.bills]));
    for (const device of [office, stable]) expect(await listBills(device)).toEqual({ bills, wrong: [] });

    // The repairs run over bills that are already right and must leave them so, on the other
    // device too after the next sync.
    await office.run(async ({ container: { financeiroUseCases } }) => {
      await financeiroUseCases.reconcileDuplicateInstallments.execute();
      await financeiroUseCases.reconcileChargeStatus.execute();
    });
    await syncAll(office, stable);
    for (const device of [office, stable]) {
      expect(await listBills(device)).toEqual({ bills, wrong: [] });
      // A case that names no credit must end with none. That includes `useCredit`, whose 60 has
      // gone into the bill.
      for (const { office: one, stable: other, credit = 0 } of CASES)
        expect(await readCredit(device, `${one} ${other}`), `${one} ${other}`).toBe(credit);
    }
    // Its installments were cancelled, and yet it takes the rest.
    const rest = await office.run(({ container }) => pay(container, 'cancel pay', 200));
    expect(rest).toMatchObject({ success: true, charge: { paidAmount: 300, status: 'paid' } });
  },
);

it('counts all that a client paid on one day for two visits of one price, while a batch took the place of their bills', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  const visits = ['first', 'second'];
  await office.run(async ({ container, records, anEncounter, anEncounterItem }) => {
    for (const id of visits) {
      await records.encounters.change(id, () => anEncounter({ id, clientId: 'ana' }));
      const item = anEncounterItem({ encounterId: id, unitPrice: 150, totalPrice: 150 });
      await records.encounterItems.put(item);
      await bill(container, id, [150]);
    }
  });
  await syncAll(office, stable);
  await stable.run(async ({ container }) => {
    // Same client, same day, same amount, so the two payments look like one entered twice. Only
    // the visits they were made for tell them apart.
    for (const id of visits) await pay(container, id, 150, '2026-03-10');
  });
  await office.run(async ({ container }) => {
    for (const id of visits) await reopen(container, id);
    // The batch puts one bill of 300 in place of two of 150, and both payments have to find their
    // way to it.
    await closeBatch(container, visits);
  });
  await syncAll(office, stable);
  for (const device of [office, stable])
    expect(await listBills(device)).toEqual({ bills: { ana: [[300, 300, 0]] }, wrong: [] });
});

it('keeps what the client paid while their bill was corrected to be that of two owners', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  await office.run(async ({ container, records, anEncounter }) => {
    await records.encounters.change('visit', () => anEncounter({ id: 'visit', clientId: 'bruno' }));
    await bill(container, 'visit', [300]);
  });
  await syncAll(office, stable);
  // Bruno pays 200 while he still owes the whole 300.
  await stable.run(({ container }) => pay(container, 'visit', 200));
  await office.run(async ({ container }) => {
    // At 50 percent each, Bruno's share is 150. His 200 covers it and leaves 50 as his credit, and
    // nothing of it may count as paid by Ana.
    const owners = ['ana', 'bruno'].map((clientId) => ({ clientId, clientName: clientId, percent: 50 }));
    await reopen(container, 'visit');
    await bill(container, 'visit', [300], owners);
  });
  await syncAll(office, stable);
  for (const device of [office, stable]) {
    expect(await listBills(device)).toEqual({
      bills: { ana: [[150, 0, 150]], bruno: [[150, 150, 0]] },
      wrong: [],
    });
    expect(await readCredit(device, 'bruno')).toBe(50);
  }
});

it('gives an owner credit whose share of a visit two people were each paid', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  await office.run(async ({ container, records, anEncounter }) => {
    const owners = ['ana', 'bruno'].map((clientId) => ({ clientId, clientName: clientId, percent: 50 }));
    await records.encounters.change('visit', () => anEncounter({ id: 'visit', clientId: 'ana' }));
    await bill(container, 'visit', [300], owners);
  });
  await syncAll(office, stable);
  // An owner's charge has the owner's id after the visit's, hence 'visit_bruno'. Each device takes
  // the full share of 150, so together they hold 300 for it, and the second 150 must become
  // credit.
  for (const device of [office, stable])
    await device.run(({ container }) => pay(container, 'visit_bruno', 150));
  await syncAll(office, stable);
  for (const device of [office, stable]) expect(await readCredit(device, 'bruno')).toBe(150);
});
