/*
 * Checks how a vaccine record is built from an encounter's line and from the typed form, how it
 * goes back into the form, and when its booster counts as open, due soon or overdue. The encounter
 * cases start from one complete fixture and change only what they ask about. The clock stands
 * still at 15:00 UTC on 5 March 2026, which the fallback dates and the booster limits rely on. The
 * expected days hold for a clinic behind UTC, where 00:30 UTC on 6 March is still the evening of
 * the 5th.
 */
import { aUserWho } from '@tests/support/records.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { normalizeProductBatch } from '@/catalog/model/batches.ts';
import {
  buildVaccineRecord,
  buildVaccineRecordFromEncounterItem,
  createEmptyVaccineForm,
  type EncounterVaccination,
  isVaccineProduct,
  vaccineFormFromRecord,
  validateVaccineForm,
} from './vaccine.ts';
import { findLastApplications, isBoosterOpen, withBoosterStatus } from './vaccine-booster.ts';
import { normalizeVaccineRecord } from './vaccine-record.ts';

// Only `Date` is replaced; real timers go on running, so nothing asynchronous waits for a test to
// advance them.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-05T15:00:00.000Z') });
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Serves both as a product's batches, oldest first, and as what a line took from them. Each holds
 * a quantity of 1, which the case of the emptied box below counts on.
 */
const lots = (...numbers: string[]) =>
  numbers.map((batchNumber) => normalizeProductBatch({ batchNumber, quantity: 1 }, ''));

/**
 * Changes replace whole top-level keys and aren't merged into them: a test that alters one field
 * of the item has to spread the fixture's item first. The spaces around the item's name let the
 * trimming show.
 */
function vaccination(changes: Partial<EncounterVaccination> = {}): EncounterVaccination {
  return {
    encounter: { id: 'e3', encounterDate: '2026-03-05T12:00:00.000Z', animalIds: ['a1'] },
    item: { id: 'i9', catalogItemName: ' Raiva ', quantity: 2, notes: '' },
    animal: { id: 'a1', name: 'Lua' },
    product: { name: 'Raiva', manufacturer: 'Lab', viaAdministracao: 'IM', batches: [] },
    nextBoosterAt: '',
    original: null,
    currentUser: aUserWho(),
    ...changes,
  };
}

describe('a vaccine given in an encounter', () => {
  // The last two cases hold no readable date, so the record takes the present instant, whose day
  // is 5 March.
  it.each([
    ['2026-03-06T00:30:00.000Z', '2026-03-05'],
    ['2026-03-05T21:30', '2026-03-05'],
    ['2026-03-04', '2026-03-04'],
    ['', '2026-03-05'],
    ['ontem', '2026-03-05'],
  ])('on %j is certified for the clinic day %s', (encounterDate, day) => {
    const record = buildVaccineRecordFromEncounterItem(
      vaccination({ encounter: { id: 'e3', encounterDate, animalIds: ['a1'] } }),
    );
    expect(vaccineFormFromRecord(record).appliedAt).toBe(day);
  });

  // Digits and signs split words: "Frasco c/ 10doses" gives frasco, c and doses, all words of a
  // sale form, so the product's name is used. "V10" leaves v, which is none of them, and stays as
  // sold.
  it.each([
    ['Dose', 'Rai-Vet'],
    ['Frasco c/ 10doses', 'Rai-Vet'],
    ['Dose em domicílio', 'Rai-Vet'],
    ['Dose aplicada', 'Rai-Vet'],
    ['Preço de campanha', 'Rai-Vet'],
    ['Vacina Raiva (dose)', 'Vacina Raiva (dose)'],
    ['V10', 'V10'],
  ])('sold as %j is the vaccine %j', (catalogItemName, vaccineName) => {
    const { item, product } = vaccination();
    const given = vaccination({
      item: { ...item, catalogItemName },
      product: { ...product, name: 'Rai-Vet' },
    });
    expect(buildVaccineRecordFromEncounterItem(given).vaccineName).toBe(vaccineName);
  });

  // Lots go by three sources in turn: what the line took, else the newest batch with a maker's
  // number, else nothing. `NEGATIVE-p1` is no maker's number and drops out of either list.
  it('names the lot that stock took, not the one bought last', () => {
    const base = vaccination();
    const product = { ...base.product, batches: lots('OLD', 'NEW', 'NEGATIVE-p1') };
    const item = { ...base.item, inventoryBatchAllocations: lots('NEGATIVE-p1', 'OLD') };
    const lotOf = (changes: Partial<EncounterVaccination>) =>
      buildVaccineRecordFromEncounterItem(vaccination(changes)).batchNumber;
    expect(lotOf({ product, item })).toBe('OLD');
    const emptied = { ...item, inventoryBatchAllocations: lots('OLD', 'NEW') };
    expect(lotOf({ product, item: emptied })).toBe('OLD, NEW');
    expect(lotOf({ product })).toBe('NEW');
    expect(lotOf({ product: { ...product, batches: lots('NEGATIVE-p1') } })).toBe('');
    // A new box, whose invoice wasn't entered yet.
    const [empty] = lots('OLD').map((lot) => ({ ...lot, quantity: -1 }));
    // The lot stands at -1 and the line took 1: the shortfall covers the whole quantity, so the
    // dose can't have come from that box and OLD must not be certified.
    const unentered = { ...product, batches: empty ? [empty] : [] };
    expect(lotOf({ product: unentered, item: { ...item, inventoryBatchAllocations: lots('OLD') } })).toBe('');
    // Its invoice was corrected since.
    const renamed = lots('L7', 'NEW').map((lot, place) => ({ ...lot, formerNumbers: place ? [] : ['OLD'] }));
    // `OLD` is found through the former numbers of `L7`, while `NEW` still matches its own.
    expect(lotOf({ product: { ...product, batches: renamed }, item: emptied })).toBe('L7, NEW');
    // Stock that was entered without a lot got a number of the system's.
    const unnamed = { ...base.item, inventoryBatchAllocations: lots('CAD-373CCD00') };
    // The line did take stock, so the answer stays empty and doesn't fall back to `NEW`, which
    // would be a guess.
    expect(lotOf({ product, item: unnamed })).toBe('');
  });

  // Without an animal on the line, 6 mL are shared by the encounter's three: 2 each. With one
  // named, it got all 6. A line without a unit counts as millilitres, while 6 units tell no dose.
  it.each([
    ['mL', null, 2],
    ['mL', 'a1', 6],
    ['UN', null, null],
    [undefined, 'a1', 6],
  ])('of 6 %s for the animal %s among three gives each %s mL', (saleUnit, animalId, doseMl) => {
    const { encounter, item } = vaccination();
    const record = buildVaccineRecordFromEncounterItem(
      vaccination({
        encounter: { ...encounter, animalIds: ['a1', 'a2', 'a3'] },
        item: { ...item, quantity: 6, animalId, ...(saleUnit && { saleUnit }) },
      }),
    );
    expect(record.doseMl).toBe(doseMl);
  });

  it('keeps what the record said when the encounter is saved again, but for the booster', () => {
    const first = buildVaccineRecordFromEncounterItem(vaccination({ nextBoosterAt: '2027-03-05' }));
    const edited = {
      ...first,
      ...{ animalId: 'a2', animalName: 'Jade', vaccineName: 'Raiva Equina', manufacturer: 'Zoolab' },
      batchNumber: 'L7',
      doseMl: 1,
      route: 'Oral',
      responsibleName: 'Rui',
      notes: 'ok',
    };
    // The encounter still names a1 and now has another date and no booster. Only the booster may
    // follow it.
    const again = buildVaccineRecordFromEncounterItem(
      vaccination({
        original: edited,
        encounter: { id: 'e3', encounterDate: '2026-01-01', animalIds: ['a1'] },
      }),
    );
    expect(first.id).toBe('vaccine_encounter_e3_i9_a1');
    // Comparing the whole record includes `updatedAt`, which is equal only because the clock
    // stands still between both saves.
    expect(again).toEqual({ ...edited, nextBoosterAt: null });
  });
});

describe('a vaccine registered by hand', () => {
  // Zero and text without a leading number both end as null, so a dose is either positive or
  // unknown here.
  it.each([
    ['2,5', 2.5],
    ['3 mL', 3],
    ['0', null],
    ['', null],
    ['dose única', null],
  ])('stores the dose %j as %j', (doseMl, stored) => {
    expect(buildVaccineRecord({ ...createEmptyVaccineForm(), doseMl }, null, 'v1', null).doseMl).toBe(stored);
  });

  it('comes back into the form as typed, also when its date was stored as an evening instant', () => {
    const form = {
      ...createEmptyVaccineForm(),
      id: 'v1',
      animalId: 'a1',
      vaccineName: 'Raiva',
      doseMl: '3,333',
    };
    // The comma and all three decimals have to survive the trip through a number, and the null
    // encounter has to come back as an empty string.
    expect(vaccineFormFromRecord(buildVaccineRecord(form, null, 'v1', null))).toEqual(form);
    const pulled = normalizeVaccineRecord({ id: 'v2', appliedAt: '2026-03-06T00:30:00.000Z' });
    expect(vaccineFormFromRecord(pulled).appliedAt).toBe('2026-03-05');
  });

  // Seen from March 2026, December 2025 is simply past, but December 2026 looks like a mistyped
  // year. Words that are no date aren't questioned.
  it.each([
    ['2025-12-20', undefined],
    ['2026-12-20', expect.stringContaining('confira o ano')],
    ['março de 2019', undefined],
  ])('given on %s is answered with %s', (appliedAt, expected) => {
    const form = { ...createEmptyVaccineForm(), animalId: 'a1', vaccineName: 'Raiva', appliedAt };
    expect(validateVaccineForm(form).appliedAt).toEqual(expected);
  });

  it('keeps the words that an import brought for its dates', () => {
    const dates = { appliedAt: 'março de 2019', nextBoosterAt: 'março de 2020' };
    const imported = normalizeVaccineRecord({ id: 'v1', ...dates });
    expect(buildVaccineRecord(vaccineFormFromRecord(imported), imported, 'v1', null)).toMatchObject(dates);
  });

  it('belongs to whoever saved it last, under the name that was typed: an old card may lack it', () => {
    const form = { ...createEmptyVaccineForm(), responsibleName: 'Rui' };
    const first = buildVaccineRecord(form, null, 'v1', aUserWho());
    expect(first).toMatchObject({ responsibleUserId: 'user_ana', responsibleName: 'Rui' });
    // With nobody signed in, the user's id comes from the earlier record, but the name comes from
    // the form alone, even when empty.
    const later = buildVaccineRecord({ ...form, responsibleName: '' }, first, 'v1', null);
    expect(later).toMatchObject({ responsibleUserId: 'user_ana', responsibleName: '' });
    expect(buildVaccineRecord(vaccineFormFromRecord(later), later, 'v1', aUserWho()).responsibleName).toBe(
      '',
    );
  });
});

// The first limit is the present instant, which is due and not yet overdue. The last is thirty
// days on, to the instant: an hour later the booster isn't due soon.
it.each([
  ['2026-03-05T14:59:59.999Z', true, false],
  ['2026-03-05T15:00:00.000Z', false, true],
  ['2026-04-04T15:00:00.000Z', false, true],
  ['2026-04-04T16:00:00.000Z', false, false],
  ['em breve', false, false],
  [null, false, false],
])(
  'flags a booster at %s as overdue: %s, due soon: %s',
  (nextBoosterAt, isBoosterOverdue, isBoosterDueSoon) => {
    const record = normalizeVaccineRecord({ id: 'v1', nextBoosterAt });
    // Passing `true` says that the booster is open, so the date alone decides the flags.
    expect(withBoosterStatus(record, true)).toMatchObject({ isBoosterOverdue, isBoosterDueSoon });
  },
);

it('has a booster open until the animal gets the vaccine again, or dies', () => {
  const application = (vaccineName: string, appliedAt: string, animalId = 'a1') =>
    normalizeVaccineRecord({ animalId, vaccineName, appliedAt, nextBoosterAt: '2025-12-01T15:00:00.000Z' });
  // The second entry is the first one's vaccine in other words, case and accents, a year later, so
  // it closes the first. The dose of a2 closes nothing for a1, nor the other way round.
  const records = [
    application('Tétano', '2023-12-01T15:00:00.000Z'),
    application('Vacina contra TETANO ', '2024-12-01T15:00:00.000Z'),
    application('Raiva', '2023-12-01T15:00:00.000Z'),
    application('Tétano', '2023-12-01T15:00:00.000Z', 'a2'),
    application('Raiva', 'março de 2019'),
  ];
  const last = findLastApplications(records);
  // The last entry has no readable date: it neither replaces the dated rabies dose as the latest
  // nor stays open itself.
  expect(records.map((record) => isBoosterOpen(record, { status: 'ativo' }, last))).toEqual([
    false,
    true,
    true,
    true,
    false,
  ]);
  expect(records.some((record) => isBoosterOpen(record, { status: 'obito' }, last))).toBe(false);
});

// Either sign is enough, and case, outer spaces and the plural don't matter in the category.
it('knows a vaccine by its form or its category', () => {
  expect(isVaccineProduct({ formaFarmaceutica: 'vacina', category: '' })).toBe(true);
  expect(isVaccineProduct({ formaFarmaceutica: 'injetavel', category: ' VACINA ' })).toBe(true);
  expect(isVaccineProduct({ formaFarmaceutica: '', category: 'Vacinas' })).toBe(true);
  expect(isVaccineProduct({ formaFarmaceutica: '', category: '' })).toBe(false);
  expect(isVaccineProduct(null)).toBe(false);
});
