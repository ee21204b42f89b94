/*
 * Checks that the export gathers one client's records from several stores, gives null for an
 * unknown client, and is saved under a file name made from the client's name and the date.
 */
import { openPatients } from '@tests/support/patients-at-work.ts';
import { aCharge, aClient, anAnimal, aPayment } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { clientDataExportFileName } from '../model/client-data-export.ts';

it("collects the client's records and nobody else's", async () => {
  const { stores, clientsUseCases } = await openPatients();
  await stores.clients.saveMany([aClient({ id: 'ana' }), aClient({ id: 'beto' })]);
  await stores.animals.saveMany([anAnimal({ id: 'a', clientId: 'ana' }), anAnimal({ clientId: 'beto' })]);
  await stores.charges.saveMany([aCharge({ id: 'c', clientId: 'ana' }), aCharge({ clientId: 'beto' })]);
  // It hangs on Ana's own charge, so only its deletedAt can keep it out of the export.
  const discarded = aPayment({ chargeId: 'c', deletedAt: '2026-03-10T13:00:00.000Z' });
  await stores.payments.saveMany([aPayment({ id: 'p', chargeId: 'c' }), aPayment({ chargeId: 'other' })]);
  await stores.payments.upsert(discarded);

  const data = await clientsUseCases.loadClientDataExport.execute('ana');
  // Arrays have to match in length too, so a record of Beto's or the discarded payment would fail
  // this.
  expect(data).toMatchObject({
    formatVersion: 1,
    subject: { id: 'ana' },
    animals: [{ id: 'a' }],
    charges: [{ id: 'c' }],
    payments: [{ id: 'p' }],
    vaccineRecords: [],
  });
  expect(await clientsUseCases.loadClientDataExport.execute('nobody')).toBeNull();
});

// Accents are dropped, runs of other signs become one hyphen, and a name with nothing left falls
// back to "titular".
it.each([
  ["José D'Ávila & Filhos", 'lgpd-dados-jose-d-avila-filhos-2026-03-10.json'],
  ['***', 'lgpd-dados-titular-2026-03-10.json'],
])('the file of %s is %s', (name, fileName) => {
  expect(clientDataExportFileName({ name }, '2026-03-10T13:00:00.000Z')).toBe(fileName);
});
