/*
 * Checks when entries count as one client and which of them survives. The grouping table runs over
 * whole lists, findSameClient is asked about a single new entry, and pickCanonicalClient is tried
 * in both orders. The entries share a name and dates unless a row says otherwise, so each row
 * states just what makes the difference.
 */
import { aClient } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { ANONYMIZED_CLIENT_NAME } from './anonymized-client.ts';
import type { Client } from './client.ts';
import { findSameClient, groupSameClients } from './client-duplicates.ts';
import { pickCanonicalClient } from './client-survivor.ts';

const ana = (id: string, known: Partial<Client> = {}) =>
  aClient({ id, name: 'Ana', createdAt: '2026-01-01', updatedAt: '2026-01-01', ...known });

// Two distinct phones split namesakes, and an entry without a phone then stays alone, as it may
// belong to either. With one distinct phone, compared by its digits, the entry without it joins.
// Streets count only when some phone is missing and no two differ, hence the owner who moved
// remains one client. A shared e-mail, whatever its case, outweighs differing phones.
it.each<[string, Client[], string[][]]>([
  ['one client written in two ways', [ana('1', { city: 'Itú' }), ana('2', { city: 'itu ' })], [['1', '2']]],
  [
    'one name from a phone and a keyboard',
    [ana('1', { name: 'D’Ávila' }), ana('2', { name: "d'avila" })],
    [['1', '2']],
  ],
  [
    'namesakes with phones of their own, and one who may be either',
    [ana('1', { phone: '11987654321' }), ana('2', { phone: '1132520000' }), ana('3')],
    [['1'], ['2'], ['3']],
  ],
  [
    'one phone, stored with and without punctuation',
    [ana('1', { phone: '(11) 98765-4321' }), ana('2', { phone: '11987654321' }), ana('3')],
    [['1', '2', '3']],
  ],
  [
    'namesakes without phones, each with a farm',
    [ana('1', { street: 'Fazenda Rita' }), ana('2', { street: 'Sítio Ipê' }), ana('3')],
    [['1'], ['2'], ['3']],
  ],
  [
    'one phone, whose owner has moved',
    [ana('1', { phone: '1', street: 'Rua A' }), ana('2', { phone: '1', street: 'Rua B' })],
    [['1', '2']],
  ],
  [
    'one e-mail and two phones',
    [ana('1', { phone: '1', email: 'a@b.c' }), ana('2', { phone: '2', email: 'A@b.c' })],
    [['1', '2']],
  ],
  [
    'clients whose personal data were erased',
    [ana('1', { name: ANONYMIZED_CLIENT_NAME }), ana('2', { name: ANONYMIZED_CLIENT_NAME })],
    [['1'], ['2']],
  ],
  ['clients without any name', [ana('1', { name: '' }), ana('2', { name: '' })], [['1'], ['2']]],
])('tells who is the same: %s', (_case, clients, groups) => {
  // Clients without a usable name, or anonymized, skip the comparison and each form a group of
  // their own.
  expect(groupSameClients(clients).map((group) => group.map(({ id }) => id))).toEqual(groups);
});

it('takes a namesake with another phone for somebody else', () => {
  // Phones "1" and "2" put the two entries into separate groups, so the new entry's group holds
  // nobody else to return.
  expect(findSameClient([ana('2', { phone: '1' })], ana('new', { phone: '2' }))).toBeUndefined();
});

// The rows show which criterion outranks which: links beat details, details beat the date of
// change, and that date beats the id. "á" comes before "B", which an order by character codes
// would reverse. A blank id loses even when its entry says more.
it.each<[string, Client, Client]>([
  ['has more links', ana('1', { updatedAt: '2020' }), ana('none', { phone: '1', email: 'a@b.c' })],
  ['says more', ana('x', { phone: '1' }), ana('y', { updatedAt: '2030-01-01' })],
  ['was changed last', ana('x', { updatedAt: '2030-01-01' }), ana('a')],
  ['comes first by its id', ana('á'), ana('B')],
  ['has an id at all', ana('x'), ana(' ', { phone: '1' })],
])('of two entries of a client, the one stays that %s', (_reason, kept, removed) => {
  const links = new Map([['1', 2]]);
  expect(pickCanonicalClient([kept, removed], links)).toBe(kept);
  // The same pair in reverse, since the choice must not depend on the order of the list.
  expect(pickCanonicalClient([removed, kept], links)).toBe(kept);
});
