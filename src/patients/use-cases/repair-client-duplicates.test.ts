/*
 * Runs the repair of duplicate clients on a clinic opened anew for each test, and looks at the
 * stores and the outbox afterwards. Most tests start from `storeDoubles`, change one circumstance
 * and then call `repair`.
 */
import { EDITOR, openPatients } from '@tests/support/patients-at-work.ts';
import { aCharge, aClient, anAnimal, anEncounter, anInstallment } from '@tests/support/records.ts';
import { TEST_NOW } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, vi } from 'vitest';

let clinic: Awaited<ReturnType<typeof openPatients>>;
beforeEach(async () => {
  clinic = await openPatients();
});

/**
 * Gives the list as it is after the repair. A merged client is missing from it, though it can
 * still be read by its id.
 */
async function repair() {
  const { stores, clientsUseCases } = clinic;
  await clientsUseCases.repairClientDuplicates.execute(await stores.clients.list());
  return stores.clients.list();
}

/**
 * Only `double` is saved through the use case. The other records go straight into the stores, so
 * that what is queued for them later comes from the repair. The street is known to `double` alone,
 * to show that it is handed on.
 */
async function storeDoubles() {
  const { stores, clientsUseCases } = clinic;
  await stores.clients.upsert(aClient({ id: 'kept', city: 'Itu' }));
  await clientsUseCases.persistClient.execute({
    client: aClient({ id: 'double', city: 'Itu', street: 'Rua A' }),
    userPermissions: EDITOR,
  });
  await stores.animals.saveMany([
    anAnimal({ id: 'a1', clientId: 'kept' }),
    anAnimal({ id: 'a2', clientId: 'kept' }),
    anAnimal({
      id: 'shared',
      clientId: 'beto',
      ownerShares: ['double', 'beto'].map((clientId) => ({ clientId, clientName: '', percent: 50 })),
    }),
  ]);
  // Neither a draft nor a deleted encounter may stay behind with the removed client.
  await stores.encounters.saveMany([
    anEncounter({ id: 'draft', clientId: 'double', encounterNumber: '' }),
    anEncounter({ id: 'deleted', clientId: 'double', deletedAt: TEST_NOW }),
  ]);
  await stores.installments.upsert(anInstallment({ id: 'installment', clientId: 'double' }));
}

it('leaves one entry of a client, with all that any of them had', async () => {
  const { stores } = clinic;
  await storeDoubles();
  expect(await repair()).toMatchObject([{ id: 'kept', street: 'Rua A' }]);

  expect(await stores.clients.getById('double')).toMatchObject({ mergedIntoId: 'kept', status: 'inativo' });
  // The share had a blank name; moving it to the survivor also fills that in.
  expect(await stores.animals.getById('shared')).toMatchObject({
    ownerShares: [{ clientId: 'kept', clientName: 'Ana Souza' }, { clientId: 'beto' }],
  });
  expect(await stores.encounters.getById('draft')).toMatchObject({ clientId: 'kept' });
  expect(await stores.encounters.getById('deleted')).toMatchObject({ clientId: 'kept', deletedAt: TEST_NOW });
  expect(await stores.installments.getById('installment')).toMatchObject({ clientId: 'kept' });
  // A record may be queued more than once, hence the set. `a1` and `a2` are absent because they
  // belonged to `kept` from the start.
  const queued = [...new Set((await stores.outbox.listAll()).map(({ aggregateId }) => aggregateId))].sort();
  expect(queued).toEqual(['deleted', 'double', 'draft', 'installment', 'kept', 'shared']);
});

it('waits while changes are being pulled, and undoes a repair that fails half-way', async () => {
  const { stores, surroundings } = clinic;
  await storeDoubles();
  surroundings.isSyncRunning = true;
  expect(await repair()).toHaveLength(2);

  surroundings.isSyncRunning = false;
  const upsert = stores.clients.upsert.bind(stores.clients);
  // The removed client is written last, after its links have moved, so that a failure here leaves
  // something to undo.
  vi.spyOn(stores.clients, 'upsert').mockImplementation(async (client) => {
    if (client.id === 'double') throw new Error('Disco cheio');
    return upsert(client);
  });
  await expect(repair()).rejects.toThrow('Disco cheio');
  expect(await stores.encounters.getById('draft')).toMatchObject({ clientId: 'double' });
});

it('goes by what is stored, not by what the screen still shows', async () => {
  const { stores, clientsUseCases } = clinic;
  await storeDoubles();
  const shown = await stores.clients.list();
  // The shown list still holds two equal clients, but the stored ones now differ in name, so
  // nothing may be joined.
  await stores.clients.upsert(aClient({ id: 'double', name: 'Outra pessoa', city: 'Itu' }));
  await clientsUseCases.repairClientDuplicates.execute(shown);
  expect(await stores.clients.list()).toHaveLength(2);
});

it('gives a client without an id one, and leaves ownerless records alone', async () => {
  const { stores } = clinic;
  await stores.clients.upsert(aClient({ id: '', name: 'Beto' }));
  // A charge with an empty client id must not fall to the client who had the empty id until now.
  await stores.charges.upsert(aCharge({ id: 'charge', clientId: '' }));
  expect(await repair()).toMatchObject([{ id: expect.stringMatching(/^client_/), name: 'Beto' }]);
  expect(await stores.charges.getById('charge')).toMatchObject({ clientId: '' });
});
