/*
 * Runs the client backfill against a prepared database and looks at what it leaves in the clients
 * table and the outbox, first on a device of its own, then on one linked to the server.
 */
import { openDatabaseWith } from '@tests/support/run-repair.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, expect, it, vi } from 'vitest';
import { setDeviceKey } from '@/platform/device-values.ts';
import { backfillMissingClients } from './backfill-missing-clients.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

it('rebuilds a client under the name that most records give it, once', async () => {
  // Ids with blanks around them, a client that is marked deleted but still has its row, blank and
  // numeric names, a tie between two names and a record without a client id.
  const database = await openDatabaseWith({
    clients: [{ id: 'known', name: 'Ana', deletedAt: '2026-01-10' }],
    encounters: [
      { id: 'e1', clientId: ' jose ', clientName: 'José Silva' },
      { id: 'e2', clientId: 'known', clientName: 'Ana' },
      { id: 'e3', clientId: 'tie', clientName: 'Zélia' },
    ],
    animals: [
      { id: 'a1', clientId: 'jose', clientName: 'Haras do José' },
      { id: 'a2', clientId: 'nameless', clientName: ' ' },
      { id: 'a3', clientId: 'number', clientName: 7 },
    ],
    charges: [
      { id: 'c1', clientId: 'jose', clientName: 'Jose  Silva' },
      { id: 'c2', clientId: 'tie', clientName: 'Bia' },
      { id: 'c3', clientId: '', clientName: 'Ninguém' },
    ],
  });
  // Rebuilt are jose, number and tie. The row of known still exists, nameless has no usable name,
  // and the empty client id of c3 refers to nobody.
  expect(await backfillMissingClients()).toBe(3);

  const clients = await database.clients.toArray();
  expect(clients.map(({ id, name }) => [id, name])).toEqual([
    ['jose', 'José Silva'],
    ['known', 'Ana'],
    ['number', '7'],
    ['tie', 'Zélia'],
  ]);
  // Rows come back in the order of their primary key, so the first is jose.
  expect(clients[0]).toMatchObject({ type: 'PF', status: 'ativo', normalizedSearch: 'jose silva', city: '' });
  expect(await database.outbox.count()).toBe(3);

  expect(await backfillMissingClients()).toBe(0);
  expect(await database.clients.toArray()).toEqual(clients);
});

it('sends nothing where the server may have the real client', async () => {
  stubStringStorage();
  // With a device key the device counts as linked, so the client is rebuilt here but not queued.
  setDeviceKey('key');

  const database = await openDatabaseWith({
    encounters: [{ id: 'e', clientId: 'jose', clientName: 'José' }],
  });
  await backfillMissingClients();

  expect(await database.clients.count()).toBe(1);
  expect(await database.outbox.count()).toBe(0);
});
