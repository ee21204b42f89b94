/*
 * Checks when a client may be deleted, what a deletion and its undoing put in the queue, and that
 * a failed deletion changes nothing. Each test opens its own clinic; records that only matter as
 * links are written straight into the stores, while the saves that should be queued go through the
 * use cases.
 */
import { EDITOR, openPatients } from '@tests/support/patients-at-work.ts';
import { aCharge, aClient, anAnimal, anEncounter } from '@tests/support/records.ts';
import { beforeEach, expect, it, vi } from 'vitest';

let clinic: Awaited<ReturnType<typeof openPatients>>;
beforeEach(async () => {
  clinic = await openPatients();
});

const ana = { clientId: 'ana', userPermissions: EDITOR };

it('refuses to delete a client whom other records name, owners in part included', async () => {
  const { stores, clientsUseCases } = clinic;
  await stores.clients.upsert(aClient({ id: 'ana' }));
  // Both animals are shared half and half, so Ana counts for the one whose client is Beto too:
  // hence the 2 animals in the message.
  const shares = ['ana', 'beto'].map((clientId) => ({ clientId, clientName: '', percent: 50 }));
  await stores.animals.saveMany([
    anAnimal({ clientId: 'ana', ownerShares: shares }),
    anAnimal({ clientId: 'beto', ownerShares: shares }),
  ]);
  // The one with an empty number isn't counted, and the message says 1.
  await stores.encounters.saveMany([
    anEncounter({ clientId: 'ana' }),
    anEncounter({ clientId: 'ana', encounterNumber: '' }),
  ]);
  await stores.charges.upsert(aCharge({ clientId: 'beto' }));

  expect(await clientsUseCases.clientDeletion.softDeleteClient(ana)).toEqual({
    success: false,
    message:
      'Exclusão não permitida: cliente vinculado a 2 animais, 1 atendimento. Use Inativar para preservar o histórico.',
  });
  expect(await stores.clients.list()).toHaveLength(1);
});

it('deletes and restores a client, and sends the restoration last', async () => {
  const { stores, clientsUseCases } = clinic;
  const { clientDeletion, persistClient } = clientsUseCases;
  const client = aClient({ id: 'ana' });
  await persistClient.execute({ client, userPermissions: EDITOR });
  await persistClient.execute({ client: { ...client, notes: 'x' }, userPermissions: EDITOR });
  expect(await clientDeletion.softDeleteClient(ana)).toEqual({ success: true });
  expect(await stores.clients.list()).toEqual([]);
  // Reuses the row of the edit, which lies before the deletion.
  expect(await clientDeletion.undoClientDeletion(ana)).toEqual({ success: true });
  expect(await stores.clients.list()).toMatchObject([{ id: 'ana', notes: 'x', deletedAt: null }]);
  // Four changes leave three rows, since the restoration takes over the edit's row and moves
  // behind the deletion.
  expect((await clinic.listQueued()).map(({ eventType }) => eventType)).toEqual([
    'create',
    'delete',
    'upsert',
  ]);
});

it('neither deletes nor queues anything when one of the two fails, or the user may not', async () => {
  const { stores, clientsUseCases } = clinic;
  await stores.clients.upsert(aClient({ id: 'ana' }));
  // Marking the client also queues the change; when the queue fails, the client must still be
  // listed below.
  vi.spyOn(stores.outbox, 'put').mockRejectedValue(new Error('Disco cheio'));
  await expect(clientsUseCases.clientDeletion.softDeleteClient(ana)).rejects.toThrow('Disco cheio');
  const guest = { clientId: 'ana', userPermissions: ['clientes.record.view'] };
  expect(await clientsUseCases.clientDeletion.softDeleteClient(guest)).toMatchObject({ success: false });
  expect(await stores.clients.list()).toHaveLength(1);
});
