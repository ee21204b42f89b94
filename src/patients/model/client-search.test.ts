/*
 * Checks how clients are found, counted and offered in a picker. One small prepared list serves
 * both the search table and the count, so a client added to it changes the expectations of both.
 * The tests of the picker build their own lists, because there the order and the number of entries
 * matter.
 */
import { aClient } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { countClients, offerClients, prepareClientSearch, searchClients } from './client-search.ts';

const clients = prepareClientSearch([
  aClient({ id: 'ana', name: 'Ana São João', document: '52998224725', city: 'Jaguariúna' }),
  aClient({
    id: 'eden',
    name: '',
    tradeName: 'Haras Éden',
    document: '11.222.333/0001-81',
    status: 'inativo',
  }),
  aClient({ id: 'beto', name: 'Beto', phone: '11987654321', email: 'beto@example.com' }),
  aClient({ id: 'nameless', name: ' ' }),
]);

it.each([
  ['', ['ana', 'eden', 'beto']],
  ['sao joao', ['ana']],
  ['ana joao', ['ana']],
  ['ana beto', []],
  ['JAGUARIUNA', ['ana']],
  ['529.982', ['ana']],
  ['11222333', ['eden']],
  ['(11) 98765', ['beto']],
  ['+55 11 98765-4321', ['beto']],
  ['+55', []],
  // The end of a document and the beginning of a phone are no number.
  ['8111987', []],
  ['beto@', ['beto']],
  ['.-', []],
])('%j finds %j', (search, ids) => {
  // A search of '.-' has no digits left, and every text includes an empty one: unless the number
  // match is skipped then, all three would be found.
  expect(searchClients(clients, search).map(({ id }) => id)).toEqual(ids);
});

it('counts the clients that are listed', () => {
  expect(countClients(clients)).toEqual({ total: 3, active: 2, withDocument: 2 });
});

it('offers a farm before the clients of the town that is called so, however many they are', () => {
  // Nine are one more than the eight places. The farms come last in the input, so they'd be cut
  // off if the list were shortened before it is ranked; ranked first, they leave six places, p0 to
  // p5.
  const townspeople = Array.from({ length: 9 }, (_, at) =>
    aClient({ id: `p${at}`, name: `Ana ${at}`, city: 'São João da Boa Vista' }),
  );
  const farms = [
    aClient({ id: 'trade', name: 'Agropecuária Ltda.', tradeName: 'Haras Boa Vista' }),
    aClient({ id: 'name', name: 'Rancho Boa Vista' }),
  ];
  const offered = offerClients(prepareClientSearch([...townspeople, ...farms]), 'vista boa ');
  expect(offered.map(({ id }) => id)).toEqual(['trade', 'name', 'p0', 'p1', 'p2', 'p3', 'p4', 'p5']);
});

it.each([
  ['maria', 'Maria Souza'],
  ['ana costa', 'Ana  Costa'],
  ['ana  maria', 'Ana Maria'],
  ['ana lima', '🐴 Ana Lima'],
  ['ana reis', 'Ana Paula Reis'],
])('offers first for %j whoever is called so: Enter takes them', (typed, meant) => {
  // The order matters: 'Adriana Costa' also contains "ana" and "costa" and stands before 'Ana
  // Costa', so keeping the order of the input would offer the wrong one.
  const names = [
    'Adriana Costa',
    'Adriana Lima',
    'Adriana Maria',
    'Adriana Reis',
    'Ana  Costa',
    'Ana Maria',
    'Ana Paula Reis',
    'Três Marias',
    'Maria Souza',
    '🐴 Ana Lima',
  ];
  const named = names.map((name) => aClient({ id: name, name }));
  expect(offerClients(prepareClientSearch(named), typed)[0]?.name).toBe(meant);
});
