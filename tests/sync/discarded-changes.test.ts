/*
 * Lets the server refuse what one device changed, discards those changes there, and checks that
 * the device ends up agreeing with a second one. The usual course is that the office and the
 * stable start in step, refusedKinds is set to a pattern, and the office works and syncs so that
 * its changes land in quarantine. discardAll then dismisses them one by one with a sync after
 * each, and a last sync without refusals spreads what is left. Without a sync under the refusal
 * there would be nothing in quarantine to discard.
 */
import { expect, it } from 'vitest';
import { createClientCredit } from '@/finance/model/receivables.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import type { Client } from '@/patients/model/client.ts';
import { buildManagementReport } from '@/reports/model/management-report.ts';
import { aCharge, aClient, anEncounterItem, anInstallment, aUserWho } from '../support/records.ts';
import { findDifferences, readRecords } from './agreement.ts';
import { SALES } from './crossed-records/sales.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

/**
 * Holds every code of the catalog, so that the use cases below find whichever of those permissions
 * they ask for.
 */
const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

/** The catalog's are checked and sent again, and nobody can take back that they accepted the terms. */
const NEVER_DISCARDED = /products|serviceRecords|exams|legalAcceptances/;

/** One after the other, as people do, while the server goes on refusing. Gives how many it took. */
async function discardAll(device: Device, sync: () => Promise<void>): Promise<number> {
  // The list is read anew in each round, because the sync in between may bring further refusals.
  for (let count = 0; ; count += 1) {
    const left = await device.run(async ({ container: { quarantine } }) => {
      const refused = await quarantine.listQuarantinedRecords();
      if (refused[0]) await quarantine.dismissQuarantinedRecord(refused[0]);
      return refused.map(({ entityLabel }) => entityLabel);
    });
    // The labels were taken before the dismissal, so an empty list means that this round dismissed
    // nothing. Two records that do not come back give 2: rounds 0 and 1 dismiss, round 2 finds
    // none.
    if (!left?.length) return count;
    // Stops a loop in which every sync brings a refused record back; the labels tell which ones
    // remained.
    if (count > 100) throw new Error(`It never ends: ${left}`);
    await sync();
  }
}

/**
 * Gathers bills, wrong debts, cash book and credit in one value, so that a single comparison shows
 * whether discarding left a trace in any of them.
 */
function readMoney(device: Device) {
  return device.run(async ({ container, findWrongDebts }) => {
    const bills: unknown[] = [];
    for await (const page of container.financeiroUseCases.receivables.pages())
      bills.push(...page.map(({ totalAmount, paidAmount, status }) => [totalAmount, paidAmount, status]));
    // Covers the whole year, so that the payments received on 2026-03-10 count in the closing
    // balance.
    const period = { startDate: '2026-01-01', endDate: '2026-12-31', basis: 'cash' } as const;
    const { cashBook } = buildManagementReport(await container.managementReports.records.read(period));
    const [credit] = await container.clientCredits.list();
    return {
      bills,
      wrong: await findWrongDebts(container, { asShown: true }),
      cashBook: cashBook.summary.closingBalance,
      credit: credit?.availableAmount,
    };
  });
}

const isPaid = { method: 'pix', receivedAt: '2026-03-10', notes: '', user } as const;

// The patterns are unanchored: the first matches any kind with "payments" in its name, the second
// any kind at all.
it.each([
  ['payments', /payments/],
  ['all that follows from them as well', /./],
])(
  'asks for the money again everywhere once payments were discarded, where the server refused %s',
  async (_name, refused) => {
    const { a: office, b: stable, network, syncAll } = await meetThreeDevices();
    await office.run(async ({ container, records, anEncounter }) => {
      const client = { clientId: 'ana', clientName: 'Ana' };
      await records.clients.put(aClient({ id: 'ana', name: 'Ana' }));
      await records.encounters.put(anEncounter({ id: 'visit', ...client }));
      // Finalizing the visit is what makes the bill of 300 that the rest of the test pays and
      // reopens.
      await container.encountersUseCases.finalizeEncounter.execute({
        ...by,
        encounterId: 'visit',
        paymentMethod: 'bank_transfer',
        settlementMode: 'manual',
        installments: [{ amount: 300, dueAt: '2026-04-10' }],
        notes: '',
      });
      const origin = { originChargeId: 'earlier', originEncounterId: null, reason: '' };
      const credit = { id: 'credit', ...client, ...origin, amount: 50, now: '2026-03-01T12:00:00.000Z' };
      await records.clientCredits.put(createClientCredit(credit));
    });
    await syncAll(office, stable);
    // Read on the device that takes no part in the payments; both devices must come back to
    // exactly this.
    const before = await readMoney(stable);
    expect(before).toEqual({ bills: [[300, 0, 'pending']], wrong: [], cashBook: 0, credit: 50 });

    network.refusedKinds = refused;
    await office.run(async ({ container }) => {
      const [charge] = await container.charges.list();
      const chargeId = charge?.id ?? '';
      const { applyClientCredit, registerChargePayment } = container.financeiroUseCases;
      // The credit goes first: it takes 50 off the 300 and leaves 250 to pay.
      await applyClientCredit.execute({ chargeId, user });
      const paid = { amount: 270, method: 'pix', receivedAt: '2026-03-10', notes: '', user } as const;
      // 270 against the open 250 is 20 too much, and as interest that raises the bill to 320
      // instead of becoming new credit.
      await registerChargePayment.execute({ ...paid, chargeId, overpaymentAction: 'apply_as_interest' });
    });
    // The bill counts 50 of credit and 270 of money as paid, but the cash book only the 270, since
    // credit brings in no new cash.
    expect(await readMoney(office)).toMatchObject({ bills: [[320, 320, 'paid']], cashBook: 270, credit: 0 });
    await syncAll(office);
    // One dismissal must not be enough here, as both the use of the credit and the payment were
    // refused.
    expect(await discardAll(office, () => syncAll(office))).toBeGreaterThan(1);

    network.refusedKinds = null;
    await syncAll(office, stable);
    expect(await readMoney(office)).toEqual(before);
    expect(await readMoney(stable)).toEqual(before);
  },
);

it('takes the reversal of a discarded payment out of every cash book', async () => {
  const { a: office, b: stable, network, syncAll } = await meetThreeDevices();
  await office.run(({ records }) => records.charges.put(aCharge({ id: 'bill', total: 100 })));
  await office.run(({ records }) => records.installments.put(anInstallment({ id: 'one', chargeId: 'bill' })));
  await syncAll(office, stable);
  const before = await readMoney(stable);

  // Only the payment is held back, so the stable never learns of it while the refusal lasts.
  network.refusedKinds = /payments/;
  const paymentId = await office.run(async ({ container }) => {
    const paid = { ...isPaid, chargeId: 'bill', amount: 100 };
    const answer = await container.financeiroUseCases.registerChargePayment.execute(paid);
    return answer.success ? answer.payment.id : '';
  });
  await syncAll(office);
  // Lifted before the reversal is made, so that the reversal gets through while the payment it
  // belongs to stays in quarantine.
  network.refusedKinds = null;
  const reversed = { chargeId: 'bill', paymentId: paymentId ?? '', user };
  await office.run(({ container }) => container.financeiroUseCases.removeChargePayment.execute(reversed));
  await syncAll(office, stable);
  // The stable has the reversal without its payment, hence 0 - 100. This is the state that
  // discarding has to clear up.
  expect(await readMoney(stable)).toMatchObject({ cashBook: -100 });

  // Dismissing the payment must take its reversal along, or the -100 would stay in the cash books.
  await discardAll(office, () => syncAll(office));
  await syncAll(office, stable);
  for (const device of [office, stable]) expect(await readMoney(device)).toEqual(before);
});

// The last pattern has "encounter" without an ending, so it matches the visits and their lines
// alike.
it.each([
  ['the line', /encounterItems/],
  ['the line and what it moved', /encounterItems|inventoryMovements/],
  ['the line, its visit and its bill', /encounter|charges|installments/],
])(
  'puts back into stock what discarded lines had used, where the server refused %s',
  async (_name, refused) => {
    const { a: office, b: stable, network, syncAll } = await meetThreeDevices();
    await office.run((program) => SALES.begin(program, 'visit'));
    await syncAll(office, stable);
    const readStock = (device: Device) =>
      device.run(async ({ container }) => (await container.products.getById('sold visit'))?.stockQuantity);
    expect(await readStock(stable)).toBe(8);

    network.refusedKinds = refused;
    await office.run(async ({ container }) => {
      const { mutateEncounterItem } = container.encountersUseCases;
      const line = (await container.encounterItems.getById('line visit')) ?? anEncounterItem();
      // Raising the line from 2 to 5 takes 3 more from stock, and the added line takes 1. Their
      // prices, 50 and 10, make up the installment of 60.
      await mutateEncounterItem.updateItem({ ...by, next: { ...line, quantity: 5, totalPrice: 50 } });
      const added = { ...line, id: 'new line', quantity: 1, totalPrice: 10 };
      await mutateEncounterItem.addItem({ item: anEncounterItem(added) });
      await container.encountersUseCases.finalizeEncounter.execute({
        ...by,
        encounterId: 'visit',
        paymentMethod: 'bank_transfer',
        settlementMode: 'manual',
        installments: [{ amount: 60, dueAt: '2026-04-10' }],
        notes: '',
      });
    });
    // 8 - 3 - 1 = 4, on the office alone so far.
    expect(await readStock(office)).toBe(4);
    await syncAll(office);
    await discardAll(office, () => syncAll(office));
    network.refusedKinds = null;
    await syncAll(office, stable);
    expect([await readStock(office), await readStock(stable)]).toEqual([8, 8]);
  },
);

it('shows what all others do once changes of any kind were discarded', async () => {
  const { a: office, b: stable, network, syncAll } = await meetThreeDevices();
  // Changes the first record of each kind, or passes null where there is none yet, and then adds a
  // new one. The second call thus meets both edits of known records and records the server never
  // had.
  const work = (device: Device, text: string) =>
    device.run(async ({ container, createClinicWork }) => {
      for (const [kind, { listIds, save }] of Object.entries(createClinicWork(container))) {
        const [known = null] = await listIds();
        await save(known, `${kind} ${text}`, 0.5);
        await save(null, `new ${kind} ${text}`, 0.5);
      }
    });
  await office.run(({ records }) => records.clients.put(aClient({ id: 'client_ana', name: 'Ana' })));
  await work(office, 'as it was');
  await syncAll(office, stable);

  network.refusedKinds = /./;
  await work(office, 'refused');
  await syncAll(office);
  expect(await discardAll(office, () => syncAll(office))).toBeGreaterThan(20);
  network.refusedKinds = null;
  await syncAll(stable, office);

  // Records that the office keeps only as deleted are left out, as they are not shown to anybody.
  const shown = Object.entries(await readRecords(office)).filter(([, { deletedAt }]) => !deletedAt);
  const differences = findDifferences(await readRecords(stable), Object.fromEntries(shown), 'office');
  expect([...differences].filter((difference) => !NEVER_DISCARDED.test(difference))).toEqual([]);
});

it('shows what a colleague wrote meanwhile', async () => {
  const { a: office, b: stable, network, syncAll } = await meetThreeDevices();
  // The default applies only while the device has no such client, so the first call creates it and
  // later ones build on what is stored.
  const change = (device: Device, changes: Partial<Client>) =>
    device.run(({ records }) =>
      records.clients.change('ana', (stored = aClient({ id: 'ana' })) => ({ ...stored, ...changes })),
    );
  const read = (device: Device) => device.run(({ container }) => container.clients.getById('ana'));
  await change(office, { name: 'Ana' });
  await syncAll(office, stable);
  await change(stable, { name: 'Ana Maria', phone: '3133334444' });
  await syncAll(stable);

  network.refusedKinds = /clients/;
  // Written without knowing the stable's edit. Both touch the phone, while only the stable changed
  // the name and only the office the city.
  await change(office, { city: 'Itu', phone: '3133335555' });
  await syncAll(office);
  // The refused edit still shows on its own device, joined field by field with the colleague's:
  // her name, the office's city and phone.
  expect(await read(office)).toMatchObject({ name: 'Ana Maria', city: 'Itu', phone: '3133335555' });
  await discardAll(office, () => syncAll(office));
  // With the edit gone, the colleague's phone must show again and the city must no longer be Itu.
  expect(await read(office)).toEqual(await read(stable));

  // An edit that is still on its way holds the whole record.
  await change(office, { city: 'Itu' });
  await syncAll(office);
  network.refusedKinds = null;
  // Not synced before the discard, so it is still waiting when the refused city is dismissed. Sent
  // afterwards, it takes the city along, which is why Itu stands on both devices.
  await change(office, { street: 'Rua Nova' });
  await discardAll(office, () => syncAll(office));
  await syncAll(office, stable);
  for (const device of [office, stable])
    expect(await read(device)).toMatchObject({ name: 'Ana Maria', city: 'Itu', street: 'Rua Nova' });
});

it('takes a discarded name off the visits that had it, and off their papers', async () => {
  const { a: office, b: stable, network, syncAll } = await meetThreeDevices();
  await office.run(async ({ records, anEncounter }) => {
    await records.clients.put(aClient({ id: 'ana', name: 'Ana' }));
    const visit = { id: 'visit', encounterNumber: 'ATD-2026-00001', clientId: 'ana', clientName: 'Ana' };
    await records.encounters.put(anEncounter(visit));
  });
  await syncAll(office, stable);
  const readName = (device: Device) =>
    device.run(async ({ container }) => (await container.encounters.getById('visit'))?.clientName);

  network.refusedKinds = /clients/;
  await office.run(async ({ container: { clients, clientsUseCases } }) => {
    const edited = await clients.getById('ana');
    await clientsUseCases.saveClient.execute({ ...by, edited, changes: { name: 'Bia' }, clients: [] });
    // The visit must bear the new name before the sync, or the stable would have nothing of the
    // rename to show.
    await clientsUseCases.clientRenames.finishInterrupted();
  });
  await syncAll(office, stable);
  // The client was refused but the visit was not, so the name reached the stable through the visit
  // alone.
  expect(await readName(stable)).toBe('Bia');
  await discardAll(office, () => syncAll(office));
  network.refusedKinds = null;
  await syncAll(office, stable);
  expect([await readName(office), await readName(stable)]).toEqual(['Ana', 'Ana']);
});
