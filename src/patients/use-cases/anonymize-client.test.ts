/*
 * Erases the client Ana from a clinic in which her name and data lie in many places, and searches
 * what is left for them. The setup before each test gives her records of her own, a share in
 * another client's animal, queued changes and two undecided conflicts; the tests then check the
 * full erasure, merged entries, and what a failure or a missing permission leaves.
 */
import { EDITOR, openPatients } from '@tests/support/patients-at-work.ts';
import { aCharge, aClient, anAnimal, anEncounter } from '@tests/support/records.ts';
import { beforeEach, expect, it, vi } from 'vitest';

/**
 * Matched against records as JSON, so a copy is found in whatever field it lies; the lower-case
 * name is the one in the animal's search text.
 */
const SECRETS = /Ana Souza|ana souza|52998224725|Rua Secreta/;

let clinic: Awaited<ReturnType<typeof openPatients>>;
beforeEach(async () => {
  clinic = await openPatients();
  const { stores, clientsUseCases } = clinic;
  const client = aClient({
    id: 'ana',
    document: '52998224725',
    street: 'Rua Secreta',
    creditLimit: 500,
    raw: { importedName: 'Ana Souza' },
  });
  // Saved through the use case and not straight into the store, so that a queued change holds the
  // name as well.
  await clientsUseCases.persistClient.execute({ client, userPermissions: EDITOR });
  const of = { clientId: 'ana', clientName: 'Ana Souza' };
  const shares = [
    { ...of, percent: 50 },
    { clientId: 'beto', clientName: 'Beto', percent: 50 },
  ];
  const animal = anAnimal({ ...of, id: 'estrela', normalizedSearch: 'estrela ana souza' });
  const visit = anEncounter({ ...of, id: 'visit' });
  // The second animal has Beto as its client and names Ana only among the owners' shares, so
  // looking by clientId alone would miss it.
  await stores.animals.saveMany([
    animal,
    anAnimal({ id: 'shared', clientId: 'beto', clientName: 'Beto', ownerShares: shares }),
  ]);
  await stores.encounters.saveMany([visit, anEncounter({ ...of, id: 'draft', encounterNumber: '' })]);
  await stores.charges.upsert(aCharge({ ...of, id: 'bill' }));
  await clinic.holdConflict('clients', client);
  await clinic.holdConflict('encounters', visit);
});

const request = { clientId: 'ana', userPermissions: EDITOR };

it('leaves no trace of the client in records, waiting changes and undecided conflicts', async () => {
  const { stores, clientsUseCases, conflicts } = clinic;
  expect(await clientsUseCases.anonymizeClient.execute(request)).toMatchObject({
    success: true,
    client: { name: 'Titular anonimizado (LGPD)', creditLimit: 500 },
  });
  const left = [
    await stores.clients.list(),
    await stores.animals.list(),
    await stores.encounters.listByClient('ana'),
    await stores.charges.list(),
    await stores.outbox.listAll(),
    await conflicts.list(),
  ];
  for (const records of left) expect(JSON.stringify(records)).not.toMatch(SECRETS);

  const sent = (await stores.outbox.listAll()).map((item) => [item.aggregateId, item.eventType, item.status]);
  expect(sent.sort()).toEqual([
    ['ana', 'create', 'pending'],
    ['ana', 'upsert', 'pending'],
    ['bill', 'upsert', 'pending'],
    ['draft', 'upsert', 'pending'],
    ['estrela', 'upsert', 'pending'],
    ['shared', 'upsert', 'pending'],
    // Still the user's choice, now between two versions without the name.
    ['visit', 'upsert', 'conflict'],
  ]);
  // The client's own conflict is gone, and of the two held at the start the visit's remains.
  expect(await conflicts.list()).toMatchObject([{ aggregateId: 'visit' }]);
});

it('erases a client under every entry that became theirs, one merged after the other', async () => {
  const { stores, clientsUseCases } = clinic;
  const ended = { name: 'Ana Souza', deletedAt: '2026-01-05T10:00:00.000Z' };
  // Only 'second' points at 'ana' directly; 'first' is reached by following the chain one step
  // further.
  await stores.clients.saveMany([
    aClient({ ...ended, id: 'first', mergedIntoId: 'second' }),
    aClient({ ...ended, id: 'second', mergedIntoId: 'ana' }),
  ]);
  await clientsUseCases.anonymizeClient.execute(request);
  const entries = await stores.clients.getMany(['first', 'second', 'ana']);
  expect(JSON.stringify([...entries.values()])).not.toMatch(SECRETS);
});

it('erases all or nothing, and only for those who may', async () => {
  const { stores, clientsUseCases } = clinic;
  const before = await stores.clients.getById('ana');
  // The client's own record is changed before this write fails, so there is something to take
  // back.
  vi.spyOn(stores.encounters, 'upsert').mockRejectedValue(new Error('Disco cheio'));
  await expect(clientsUseCases.anonymizeClient.execute(request)).rejects.toThrow('Disco cheio');
  const guest = { ...request, userPermissions: [] };
  expect(await clientsUseCases.anonymizeClient.execute(guest)).toMatchObject({ success: false });
  expect(await stores.clients.getById('ana')).toEqual(before);
  expect(await clinic.conflicts.list()).toHaveLength(2);
});
