/*
 * Checks the path from typed animal form to stored record, and the rules for sharing an animal's
 * bills among owners. Form tests go through validateAnimalForm and applyAnimalForm, while the
 * tables at the end call the share functions directly. Those tables write rows as short strings
 * and compare the joined result, so row order counts as well as content.
 */
import { aClient, anAnimal } from '@tests/support/records.ts';
import { describe, expect, it, vi } from 'vitest';
import {
  type AnimalForm,
  animalToForm,
  applyAnimalForm,
  EMPTY_ANIMAL_FORM,
  validateAnimalForm,
} from './animal-form.ts';
import { validateBirthDate } from './birth-date.ts';
import {
  addOwnerShareRow,
  findFormerOwner,
  followMainOwner,
  passShareOn,
  sumOwnerShareRows,
} from './owner-share-rows.ts';
import { resolveOwnerShares } from './owner-shares.ts';

const now = '2026-03-10T13:00:00.000Z';
const clients = [aClient({ id: 'ana', name: 'Ana Souza' }), aClient({ id: 'beto', name: 'Beto' })];
/**
 * Valid by default, so each test overrides just the fields it is about.
 */
const aForm = (known: Partial<AnimalForm>): AnimalForm => ({
  ...EMPTY_ANIMAL_FORM,
  name: 'Estrela',
  clientId: 'ana',
  ...known,
});

it.each([
  ['', null],
  ['29/02/2024', null],
  // Late in the evening in São Paulo it is already the next day in UTC.
  ['09/03/2026', null],
  ['10/03/2026', 'Nascimento não pode ser no futuro.'],
  ['29/02/2023', 'Data inexistente no calendário.'],
  ['01/01/0026', 'Data inexistente no calendário.'],
  ['20/12/0510', 'Data inexistente no calendário.'],
  ['1/2/2020', 'Informe a data no formato DD/MM/AAAA.'],
  ['2020-02-01', 'Informe a data no formato DD/MM/AAAA.'],
])('the birth date %j: %s', (typed, message) => {
  // This instant is 22:30 on 9 March in São Paulo, so 10/03/2026 must still count as the future.
  // Only Date is faked; real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T01:30:00.000Z') });
  expect(validateBirthDate(typed)).toBe(message);
  vi.useRealTimers();
});

describe('the form of an animal', () => {
  it('brings a stored animal back as it was', () => {
    const animal = anAnimal({
      clientId: 'ana',
      clientName: 'Ana Souza',
      birthDate: '2020-02-29',
      weightKg: 450.5,
      ownerShares: [
        { clientId: 'ana', clientName: 'Ana Souza', percent: 50.5 },
        { clientId: 'beto', clientName: 'Beto', percent: 49.5 },
      ],
      createdAt: now,
      updatedAt: now,
    });
    const form = animalToForm(animal);
    expect(form).toMatchObject({ birthDate: '29/02/2020', weightKg: '450,5' });
    // Applying the form rebuilds the search text, so it is blanked before comparing. Everything
    // else must match, including both timestamps, which the form doesn't touch.
    expect({ ...applyAnimalForm(animal, form, clients), normalizedSearch: '' }).toEqual(animal);
  });

  it.each([
    ['0', 0],
    ['', null],
    ['450.5', 450.5],
    ['1.234,5', 1234.5],
    ['1.050', 1050],
    ['1.250 g', 1.25],
    ['450 gestante', 450],
    ['?', null],
  ])('reads the weight %j as %s', (weightKg, kilograms) => {
    // No stored animal means a new one. Text without a digit gives null, so an unknown weight
    // stays distinct from a typed 0. A lone point before three digits groups thousands, hence
    // 1050, and a trailing "g" means grams, hence 1.25, but the word "gestante" doesn't.
    expect(applyAnimalForm(undefined, aForm({ weightKg }), clients).weightKg).toBe(kilograms);
  });

  it.each([
    ['Equino', '4655', 2000],
    ['Equino', '1.050', undefined],
    ['canino', '331', 150],
    ['Felino', '42', 30],
    ['Gata', '2.750', 30],
    ['Cão', '12.300', 150],
    ['Equina', '4655', 2000],
    ['Muar', '4655', 2000],
    ['Elefante', '4655', undefined],
  ])(
    'refuses the weight of a %s whose comma was left out, for doses go by it: %s',
    (species, weightKg, most) => {
      const found = validateAnimalForm(aForm({ species, weightKg })).weightKg;
      // A row without a limit expects undefined, meaning no error: 1.050 reads as 1050, below the
      // horse's 2000, and for "Elefante" no limit applies at all.
      expect(found).toBe(most && `Informe um peso de até ${most} kg.`);
    },
  );

  it('needs two owners to split a bill', () => {
    const ownerShares = [{ clientId: 'ana', percent: '100' }];
    // A single row for the main owner says nothing new, so the key must be absent, not an empty
    // list. The same row is an error once somebody else is the main owner.
    expect(applyAnimalForm(undefined, aForm({ ownerShares }), clients)).not.toHaveProperty('ownerShares');
    const paidByAnother = aForm({ clientId: 'beto', ownerShares });
    expect(validateAnimalForm(paidByAnother)).toEqual({
      ownerShares: expect.stringContaining('conta inteira'),
    });
    // Starting a split from nothing gives two rows at once, the main owner's and a blank one to
    // fill in.
    const [first, second] = addOwnerShareRow([], 'ana');
    expect([first, second]).toEqual([
      { clientId: 'ana', percent: '' },
      { clientId: '', percent: '' },
    ]);
    // 49,99 + 50 misses 100 by about 0.01 and still counts as whole, which lets rounded shares
    // pass. The total is pinned with its floating-point tail because it isn't rounded here.
    expect(
      sumOwnerShareRows([
        { clientId: 'a', percent: '49,99' },
        { clientId: 'b', percent: '50' },
      ]),
    ).toEqual({
      total: 99.99000000000001,
      isWhole: true,
    });
  });

  it('says all that is wrong at once', () => {
    // These add up to 99.98, just outside the tolerance that accepts 99.99.
    const ownerShares = [
      { clientId: 'ana', percent: '50' },
      { clientId: 'beto', percent: '49,98' },
    ];
    expect(validateAnimalForm(aForm({ name: ' ', clientId: '', birthDate: '1', ownerShares }))).toEqual({
      name: 'Nome obrigatório.',
      clientId: 'Proprietário obrigatório.',
      birthDate: 'Informe a data no formato DD/MM/AAAA.',
      ownerShares: 'A soma dos percentuais deve ser 100% (atual: 99.98%).',
    });
    expect(validateAnimalForm(aForm({}))).toEqual({});
  });
});

it.each([
  ['ana,beto', 'caio,beto'],
  [',beto', 'caio,beto'],
  ['dora,beto', 'dora,beto'],
  ['ana,caio', 'ana,caio'],
  ['', ''],
])('when Ana sells her horse to Caio, its bills for "%s" go to "%s"', (before, after) => {
  // Splitting an empty string yields one empty item, so the check on before is what makes '' mean
  // no rows. In ',beto' the blank first row is kept, and followMainOwner fills it with the new
  // owner.
  const rows = before.split(',').flatMap((clientId) => (before ? [{ clientId, percent: '50' }] : []));
  // The seller's row changes hands only if the buyer has none yet; 'ana,caio' stays as it is,
  // since replacing would list Caio twice.
  const followed = followMainOwner(rows, { from: 'ana', to: 'caio' });
  expect(followed.map(({ clientId }) => clientId).join()).toBe(after);
});

it.each([
  ['ana 60; caio 40', ''],
  ['ana 33,33; beto 33,34; caio 33,33', 'caio 66,66; beto 33,34'],
  // Beto was chosen first, by mistake.
  ['ana 60; beto 40', 'caio 60; beto 40'],
])('when Ana has sold to Caio, "%s" becomes "%s"', (before, after) => {
  const rows = before.split('; ').map((row) => {
    const [clientId = '', percent = ''] = row.split(' ');
    return { clientId, percent };
  });
  expect(findFormerOwner(rows, 'caio')).toBe('ana');
  // Ana's share is added to Caio's when he has one: 33,33 + 33,33 = 66,66. With 60 and 40 he would
  // hold everything, so no split remains and the list is empty.
  const left = passShareOn(rows, 'caio');
  expect(left.map(({ clientId, percent }) => `${clientId} ${percent}`).join('; ')).toBe(after);
  // Beto may still hold a share here, yet he mustn't be taken for a former owner, or his share
  // would be passed on too.
  expect(findFormerOwner(left, 'caio')).toBeUndefined();
});

it.each([
  [
    [
      ['a', 60],
      ['b', 40],
    ],
    ['a', 'b'],
  ],
  [
    [
      ['a', 60],
      ['b', 39.995],
    ],
    ['a', 'b'],
  ],
  [
    [
      ['a', 60],
      ['b', 39.98],
    ],
    ['ana'],
  ],
  [
    [
      ['a', 50],
      ['a', 50],
    ],
    ['ana'],
  ],
  [
    [
      ['a', 100],
      ['b', 0],
    ],
    ['a'],
  ],
  [[], ['ana']],
] as const)('bills for shares of %j go to %j', (shares, payers) => {
  // The main owner 'ana' is in none of the shares, so seeing her among the payers proves that the
  // split was rejected. That happens for a sum of 99.98 and for a client listed twice, though 50 +
  // 50 is 100. A share of 0 merely drops its holder.
  const ownerShares = shares.map(([clientId, percent]) => ({ clientId, clientName: '', percent }));
  const resolved = resolveOwnerShares(anAnimal({ clientId: 'ana', ownerShares }));
  expect(resolved.map(({ clientId }) => clientId)).toEqual(payers);
});
