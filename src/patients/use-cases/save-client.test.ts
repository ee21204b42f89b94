import { EDITOR, openPatients } from '@tests/support/patients-at-work.ts';
import { aClient, anEncounter } from '@tests/support/records.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { type ClientForm, clientToForm, createEmptyClientForm } from '../model/client-form.ts';

let clinic: Awaited<ReturnType<typeof openPatients>>;
beforeEach(async () => {
  clinic = await openPatients();
});

const aForm = (known: Partial<ClientForm> = {}) => ({
  ...createEmptyClientForm(),
  name: 'Ana Souza',
  ...known,
});

async function register(form = aForm()) {
  const { saveClient } = clinic.clientsUseCases;
  const result = await saveClient.execute({ form, edited: null, clients: [], userPermissions: EDITOR });
  if (!result.success) throw new Error(result.message);
  return result.client;
}

it('stores a client with its stamps and queues it, or does neither', async () => {
  const { stores, clientsUseCases } = clinic;
  const client = await register();
  expect(await stores.clients.getById(client.id)).toEqual(client);
  expect(client.fieldHlc).toHaveProperty('name');

  vi.spyOn(stores.outbox, 'put').mockRejectedValue(new Error('Disco cheio'));
  const form = clientToForm({ ...client, name: 'Outro nome' });
  const save = { form, edited: client, clients: [client], userPermissions: EDITOR };
  expect(await clientsUseCases.saveClient.execute(save)).toEqual({ success: false, message: 'Disco cheio' });
  expect(await clientsUseCases.saveClient.execute({ ...save, userPermissions: [] })).toEqual({
    success: false,
    message: 'Permissão insuficiente para salvar cliente.',
  });
  expect(await stores.clients.list()).toEqual([client]);
});

it('stamps only what an edit changed, and sends it on the version that the server knows, after the creation', async () => {
  const { stores, clientsUseCases } = clinic;
  const client = await register();
  await stores.syncRecords.save({
    id: 's',
    entityName: 'clients',
    entityId: client.id,
    syncStatus: 'synced',
    updatedAt: '',
    remoteRevision: '4',
  });
  vi.setSystemTime('2026-03-11T13:00:00.000Z');
  const form = { ...clientToForm(client), phone: '(11) 98765-4321' };
  await clientsUseCases.saveClient.execute({
    form,
    edited: client,
    clients: [client],
    userPermissions: EDITOR,
  });

  const { fieldHlc: stamps = {} } = (await stores.clients.getById(client.id)) ?? {};
  const changed = Object.keys(stamps).filter((field) => stamps[field] !== client.fieldHlc?.[field]);
  expect(changed.sort()).toEqual(['normalizedSearch', 'phone', 'updatedAt']);
  expect(await clinic.listQueued()).toMatchObject([
    { type: 'sync.clients.create', causalSequence: 1 },
    { type: 'sync.clients.upsert', causalSequence: 5, baseRevision: '4' },
  ]);
});

it('an edit changes only its own client, even when another one becomes its double', async () => {
  const { stores, clientsUseCases } = clinic;
  const other = aClient({ id: 'other', name: 'Ana Souza', notes: 'Não tocar' });
  const edited = aClient({ id: 'edited', name: 'Ana' });
  await stores.clients.saveMany([other, edited]);
  const form = { ...clientToForm(edited), name: 'Ana Souza' };
  const input = { form, clients: [other, edited], userPermissions: EDITOR };
  await clientsUseCases.saveClient.execute({ ...input, edited });

  expect(await stores.clients.getById('other')).toEqual(other);
  expect(await stores.clients.getById('edited')).toMatchObject({ name: 'Ana Souza', notes: '' });
});

it('registering a known client updates it', async () => {
  const known = aClient({ id: 'known', name: 'Ana Souza', street: 'Rua A' });
  await clinic.stores.clients.upsert(known);
  const input = { form: aForm({ notes: 'Nova' }), edited: null, clients: [known], userPermissions: EDITOR };
  expect(await clinic.clientsUseCases.saveClient.execute(input)).toMatchObject({
    success: true,
    isNew: false,
    client: { id: 'known', street: 'Rua A', notes: 'Nova' },
  });
  expect(await clinic.stores.clients.count()).toBe(1);
});

it('carries a new name over to the encounters, at the latest when the application is opened again', async () => {
  const { stores, clientsUseCases } = clinic;
  const client = await register();
  const of = { clientId: client.id, clientName: client.name };
  const held = anEncounter({ ...of, id: 'held' });
  await stores.encounters.saveMany([
    held,
    anEncounter({ ...of, id: 'old' }),
    anEncounter({ ...of, id: 'draft', encounterNumber: '' }),
  ]);
  await clinic.holdConflict('encounters', held);
  const listNames = async () => {
    const encounters = await Promise.all(['old', 'held', 'draft'].map((id) => stores.encounters.getById(id)));
    return encounters.map((encounter) => encounter?.clientName);
  };

  const closing = vi.spyOn(stores.encounters, 'upsert').mockRejectedValue(new Error('Página fechada'));
  const form = clientToForm({ ...client, name: 'Ana Reis' });
  const save = { form, edited: client, clients: [client], userPermissions: EDITOR };
  expect(await clientsUseCases.saveClient.execute(save)).toMatchObject({ client: { name: 'Ana Reis' } });
  await vi.waitFor(() => expect(closing).toHaveBeenCalled());
  closing.mockRestore();
  expect(await listNames()).toEqual(['Ana Souza', 'Ana Souza', 'Ana Souza']);

  await clientsUseCases.clientRenames.finishInterrupted();
  // The user has to choose between two versions of one of them: a new version would choose for them.
  expect(await listNames()).toEqual(['Ana Reis', 'Ana Souza', 'Ana Souza']);
  expect(await stores.outbox.listByAggregateId('old')).toMatchObject([{ type: 'sync.encounters.upsert' }]);
  expect(await stores.outbox.listByAggregateId('held')).toMatchObject([{ status: 'conflict' }]);
});
