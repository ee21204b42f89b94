/*
 * Follows a client through the use cases, from registration and edits to the renaming of its
 * copies, on a clinic opened anew for each test. Tests that need a queued creation begin with
 * `register`; the others put records straight into the stores, to stand for what was there before
 * or came meanwhile. Saves with `edited` change that client, while those without it register one.
 */
import { EDITOR, openPatients } from '@tests/support/patients-at-work.ts';
import { aCharge, aClient, anAnimal, anEncounter } from '@tests/support/records.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { buildAgendaAppointment, createEmptyAppointmentForm } from '@/clinical/model/agenda.ts';

let clinic: Awaited<ReturnType<typeof openPatients>>;
beforeEach(async () => {
  clinic = await openPatients();
});

/**
 * Goes through the use case, so that the creation is queued and later changes have something to
 * wait for.
 */
async function register() {
  const { saveClient } = clinic.clientsUseCases;
  const result = await saveClient.execute({
    changes: { name: 'Ana Souza' },
    clients: [],
    userPermissions: EDITOR,
  });
  if (!result.success) throw new Error(result.message);
  return result.record;
}

it('stores a client and queues it, or does neither', async () => {
  const { stores, clientsUseCases } = clinic;
  const client = await register();
  expect(await stores.clients.getById(client.id)).toEqual(client);

  // The queue fails, not the client store, so the client's own write has to be undone with it. The
  // mock stays in force for the rest of the test.
  vi.spyOn(stores.outbox, 'put').mockRejectedValue(new Error('Disco cheio'));
  const save = { changes: { name: 'Outro' }, edited: client, clients: [client], userPermissions: EDITOR };
  await expect(clientsUseCases.saveClient.execute(save)).rejects.toThrow('Disco cheio');
  // The queue would still fail, so getting the refusal as an answer shows that the permission is
  // checked before anything is queued.
  expect(await clientsUseCases.saveClient.execute({ ...save, userPermissions: [] })).toEqual({
    success: false,
    message: 'Permissão insuficiente para salvar cliente.',
  });
  expect(await stores.clients.list()).toEqual([client]);
});

it('stamps only what an edit changed, and sends it on the version that the server knows, after the creation', async () => {
  const { stores, clientsUseCases } = clinic;
  const client = await register();
  // Stands for an acknowledgement by the server, whose version 4 becomes the base of the next
  // change. The creation stays in the queue all the same.
  await stores.syncRecords.save({
    id: 's',
    entityName: 'clients',
    entityId: client.id,
    syncStatus: 'synced',
    updatedAt: '',
    remoteRevision: '4',
  });
  vi.setSystemTime('2026-03-11T13:00:00.000Z');
  await clientsUseCases.saveClient.execute({
    changes: { phone: '(11) 98765-4321' },
    edited: client,
    clients: [client],
    userPermissions: EDITOR,
  });

  const { fieldHlc: stamps = {} } = (await stores.clients.getById(client.id)) ?? {};
  // Names that begin with a colon are left out of the comparison. The name typed at registration
  // isn't stamped by an edit of the phone.
  expect(Object.keys(stamps).filter((name) => !name.startsWith(':'))).toEqual(['phone']);
  // The second place follows from the greater of the base revision 4 and the waiting place 1, plus
  // one: 5.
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
  const input = { edited, clients: [other, edited], userPermissions: EDITOR };
  // After this edit both clients bear the same name. `edited` settles which one is meant, so
  // nothing is joined and the notes of the other don't come over.
  await clientsUseCases.saveClient.execute({ ...input, changes: { name: 'Ana Souza' } });

  expect(await stores.clients.getById('other')).toEqual(other);
  expect(await stores.clients.getById('edited')).toMatchObject({ name: 'Ana Souza', notes: '' });
});

it('an edit keeps what came meanwhile, and brings back a client whom somebody deleted', async () => {
  const { stores, clientsUseCases } = clinic;
  const edited = aClient({ id: 'ana', phone: '1132520000' });
  // What reached the store after the form was opened: another phone, a field that this program
  // doesn't know, and a deletion. `edited` still has the old phone.
  const meanwhile = { phone: '11987654321', fromNewerProgram: 'x', deletedAt: '2026-03-10T12:00:00.000Z' };
  await stores.clients.upsert({ ...edited, ...meanwhile });
  const changes = { city: 'Itu' };
  await clientsUseCases.saveClient.execute({ edited, changes, clients: [], userPermissions: EDITOR });
  // The phone and the unknown field survive because only the city was typed. The null comes after
  // the spread, so it replaces the date of deletion in what is expected.
  expect(await stores.clients.list()).toMatchObject([{ ...meanwhile, city: 'Itu', deletedAt: null }]);
});

it('registering a known client adds to what is known and takes nothing away', async () => {
  // These fields must come out as they are; those in the next line meet a new value or are changed
  // by the registration.
  const kept = { document: '52998224725', street: 'Rua A', whatsapp: true, creditLimit: 500 };
  const dated = { name: 'Ana', phone: '1132520000', notes: 'Portão azul', status: 'inativo' } as const;
  const known = aClient({ ...kept, ...dated, id: 'known' });
  await clinic.stores.clients.upsert(known);
  // The document has the same digits as the stored one, only with punctuation. No `edited` is
  // passed, so this is a registration.
  const changes = { name: 'ANA', document: '529.982.247-25', phone: '(11) 98765-4321', notes: 'Manhãs' };
  const input = { changes, clients: [known], userPermissions: EDITOR };
  expect(await clinic.clientsUseCases.saveClient.execute(input)).toMatchObject({
    success: true,
    isNew: false,
  });
  // The new phone replaces the old one and is stored as bare digits, the notes are added on a line
  // of their own, and the client becomes active again.
  expect(await clinic.stores.clients.list()).toMatchObject([
    { ...kept, id: 'known', phone: '11987654321', notes: 'Portão azul\nManhãs', status: 'ativo' },
  ]);
});

it('carries a new name over to all that carries a copy of it, at the latest when the application is opened again', async () => {
  const { stores, clientsUseCases } = clinic;
  const client = await register();
  // The copied id and name, spread into each kind of record that has to follow the new name.
  const of = { clientId: client.id, clientName: client.name };
  const held = anEncounter({ ...of, id: 'held' });
  await stores.encounters.saveMany([
    held,
    anEncounter({ ...of, id: 'old' }),
    anEncounter({ ...of, id: 'draft', encounterNumber: '' }),
  ]);
  await stores.charges.upsert(aCharge({ ...of, id: 'bill' }));
  // The renamed client is only the second owner, so the share of the first must come through
  // unchanged.
  const beto = { clientId: 'beto', clientName: 'Beto', percent: 50 };
  await stores.animals.upsert(anAnimal({ id: 'shared', ownerShares: [beto, { ...of, percent: 50 }] }));
  const booked = { ...buildAgendaAppointment(createEmptyAppointmentForm(), null, 'booked'), ...of };
  await stores.agenda.changeAgendaAppointment('booked', () => booked);
  // Put into conflict before the renaming, which has to treat this encounter differently from
  // `old`.
  await clinic.holdConflict('encounters', held);
  const listNames = async () => {
    const encounters = await Promise.all(['old', 'held', 'draft'].map((id) => stores.encounters.getById(id)));
    return encounters.map((encounter) => encounter?.clientName);
  };

  // Makes each write of an encounter fail, as if the page had been closed in the middle of the
  // renaming. The save itself still succeeds.
  const closing = vi.spyOn(stores.encounters, 'upsert').mockRejectedValue(new Error('Página fechada'));
  const save = { changes: { name: 'Ana Reis' }, edited: client, clients: [client], userPermissions: EDITOR };
  expect(await clientsUseCases.saveClient.execute(save)).toMatchObject({ record: { name: 'Ana Reis' } });
  // The save doesn't report the failed renaming, so the attempt is awaited here; were the mock
  // restored earlier, the write could succeed.
  await vi.waitFor(() => expect(closing).toHaveBeenCalled());
  closing.mockRestore();
  expect(await listNames()).toEqual(['Ana Souza', 'Ana Souza', 'Ana Souza']);

  // Takes up the interrupted renaming, as happens when the application is opened again.
  await clientsUseCases.clientRenames.finishInterrupted();
  // The draft keeps the old name, since it has no number yet and gets the new one when it is
  // saved.
  expect(await listNames()).toEqual(['Ana Reis', 'Ana Reis', 'Ana Souza']);
  const renamed = { clientName: 'Ana Reis' };
  expect(await stores.charges.getById('bill')).toMatchObject(renamed);
  expect(await stores.animals.getById('shared')).toMatchObject({ ownerShares: [beto, renamed] });
  expect(await stores.agenda.loadAgendaAppointments()).toMatchObject([renamed]);
  // The renamed encounter is also queued, so that the new name is sent on.
  expect(await stores.outbox.listByAggregateId('old')).toMatchObject([{ type: 'sync.encounters.upsert' }]);
  // The user has to choose between two versions of this one: a new version sent would choose for them.
  expect(await stores.outbox.listByAggregateId('held')).toMatchObject([{ status: 'conflict' }]);
});
