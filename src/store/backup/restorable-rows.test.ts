/*
 * Checks which backups are refused and what becomes of the rows in those that are accepted. The
 * cases for `refusalOfStores` look at the tables alone, while the others run the whole preparation
 * through `prepare`, on the current version unless a case names an older one.
 */
import { expect, it } from 'vitest';
import { BACKUP_STORE_NAMES, DATABASE_VERSION } from '../tables.ts';
import { prepareRestorableRows, refusalOfStores } from './restorable-rows.ts';

type Stores = Record<string, object[]>;

function prepare(stores: Stores, version = DATABASE_VERSION) {
  // The preparation rewrites the records it is given, so it gets a copy and the case's own data
  // stays as written.
  return prepareRestorableRows(structuredClone(stores), version);
}

it('asks only for the tables that the file’s version had', () => {
  const complete = Object.fromEntries(BACKUP_STORE_NAMES.map((name) => [name, []]));
  const { prescriptions: _later, ...ofVersion31 } = complete;
  const { clients: _lost, ...incomplete } = complete;
  expect(refusalOfStores(ofVersion31, 31)).toBeNull();
  // The same tables pass as version 31 and fail as the current version, which expects
  // prescriptions too.
  expect(refusalOfStores(ofVersion31, DATABASE_VERSION)).toContain('"prescriptions" ausente');
  expect(refusalOfStores(incomplete, 31)).toContain('"clients" ausente');
  expect(refusalOfStores({ ...complete, charges: {} }, 31)).toContain('"charges" inválida');
  expect(refusalOfStores(complete, DATABASE_VERSION + 1)).toContain('versão mais nova');
});

it('brings an old backup to where an upgrade would have brought its database', async () => {
  const { rows, untouched } = await prepare(
    {
      clients: [{ id: 7, nomeCompleto: 'José da Silva', status: 'ativo' }],
      animals: [{ id: 3, clienteId: 7, nome: 'Bolero', especie: 'Equino' }],
      encounters: [{ id: 1, clientId: 7, animalIds: [3], groupMeta: { rootId: 1 }, encounterNumber: 'A1' }],
      charges: [{ id: 9, clientId: 7, encounterId: 1, totalAmount: 100, paidAmount: 0, status: 'pending' }],
    },
    15,
  );
  expect(rows.clients).toMatchObject([{ id: '7', name: 'José da Silva' }]);
  expect(rows.animals).toMatchObject([{ id: '3', clientId: '7', name: 'Bolero' }]);
  expect(rows.encounters).toMatchObject([{ id: '1', animalIds: ['3'], groupMeta: { rootId: '1' } }]);
  // The file holds no installments: this one comes from the charge, of which 100 is due and 0
  // paid.
  expect(rows.installments).toMatchObject([{ chargeId: '9', amount: 100, status: 'open' }]);
  expect(rows.outbox).toEqual([]);
  // Without users in the file, the next person at the device would become the clinic's master.
  expect(untouched).toContain('users');
});

it('keeps whatever people can still open or settle', async () => {
  const visit = { clientId: 'gone', clientName: 'Ana Souza', encounterNumber: 'A1', animalIds: ['gone'] };
  // No version is given, so no upgrade step runs.
  const { rows, leftOut } = await prepare({
    clients: [
      { id: 'a', name: 'Ana', status: 'inativo', documentDigits: '1' },
      { id: 'b', name: 'Bia', status: 'ativo', documentDigits: '1' },
    ],
    animals: [
      { id: 'horse', name: 'Bolero', clientId: 'a' },
      { id: 'stray', name: 'Sem dono' },
    ],
    encounters: [
      { id: 'named', ...visit },
      { id: 'draft', clientId: '' },
      { id: 'lost', clientId: 'nobody', encounterNumber: 'A2' },
    ],
    charges: [
      { id: 'fee', clientId: 'a', encounterId: 'gone', totalAmount: 10, paidAmount: 11 },
      { id: 'lost', clientId: 'nobody' },
    ],
    payments: [
      { id: 'paid', chargeId: 'fee' },
      { id: 'lost', chargeId: 'lost' },
    ],
    inventoryMovements: [{ id: 'sale', productId: 'gone' }],
  });
  const idsOf = (list: readonly object[]) => list.map((row) => ('id' in row ? row.id : undefined));
  expect(rows.clients).toContainEqual(expect.objectContaining({ id: 'gone', name: 'Ana Souza' }));
  expect(idsOf(rows.animals)).toEqual(['horse', 'stray']);
  // `named` stays because its client can be rebuilt from the name it carries, and `draft` because
  // it names no client at all. `lost` points to a client that is neither in the file nor named.
  expect(idsOf(rows.encounters)).toEqual(['named', 'draft']);
  // A missing encounter and 11 paid on a total of 10 don't cost a charge its place.
  expect(idsOf(rows.charges)).toEqual(['fee']);
  // A payment goes with its charge: `lost` is dropped because the charge it belongs to was.
  expect(idsOf(rows.payments)).toEqual(['paid']);
  expect(idsOf(rows.inventoryMovements)).toEqual(['sale']);
  expect(leftOut).toEqual({ encounters: 1, charges: 1, payments: 1 });
});

// The first case has a number and a text as keys, which are the same key once both are text.
it.each<[string, Stores]>([
  ['Chave duplicada "7"', { clients: [{ id: 7 }, { id: '7' }] }],
  ['sem chave obrigatória "id"', { clients: [{ name: 'Ana' }] }],
  [
    'múltiplos tenantId (a, b)',
    { clients: [{ id: '1', tenantId: 'a' }], animals: [{ id: '1', tenantId: 'b' }] },
  ],
  ['sem loginNormalized', { users: [{ id: '1' }] }],
  ['deve conter value como array', { appState: [{ key: 'agenda:appointments', value: {} }] }],
])('refuses a backup with %s', async (finding, stores) => {
  // `toThrow` looks for the text anywhere in the message, so each case gives only the telling
  // part.
  await expect(prepare(stores)).rejects.toThrow(finding);
});
