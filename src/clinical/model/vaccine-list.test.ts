/*
 * Checks the vaccine list's filters and the printed certificate and booklet against two rabies
 * doses of one animal, a year apart. Both suites share these records, whose booster states are
 * worked out once at load, against the current time.
 */
import { anAnimal } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { createDefaultCompanyProfile } from '@/admin/model/company-profile.ts';
import { buildVaccinationDocument } from './vaccination-document.ts';
import { DEFAULT_VACCINE_FILTERS, filterVaccineRecords, withBoosterStatuses } from './vaccine-list.ts';
import { normalizeVaccineRecord } from './vaccine-record.ts';

/**
 * Both doses name the same booster day, already past, but the 2025 dose closes the booster of the
 * 2024 one, so only "new" is overdue. The animal is now called "Lua Nova" while the records say
 * "Lua", which lets a search show that the current name counts.
 */
const records = withBoosterStatuses(
  [
    { id: 'old', appliedAt: '2024-03-10T15:00:00.000Z', batchNumber: 'L-77', responsibleName: 'Rui' },
    { id: 'new', appliedAt: '2025-03-10T15:00:00.000Z', responsibleName: 'Ana <Vet>' },
  ].map((known) =>
    normalizeVaccineRecord({
      animalId: 'a1',
      animalName: 'Lua',
      vaccineName: 'Raiva',
      nextBoosterAt: '2025-04-01T15:00:00.000Z',
      ...known,
    }),
  ),
  [anAnimal({ id: 'a1', name: 'Lua Nova' })],
);

// Filters narrow together: no booster is both overdue and due soon, so asking for both lists
// nothing. The date range includes both its end days.
it.each([
  [{ search: 'l-77' }, ['old']],
  [{ search: 'LÚA NÓVA' }, ['old', 'new']],
  [{ overdue: true }, ['new']],
  [{ overdue: true, dueSoon: true }, []],
  [{ dateFrom: '2025-03-10', dateTo: '2025-03-10' }, ['new']],
  [{ dateTo: '2025-03-09' }, ['old']],
])('with the filters %j lists %j', (filters, ids) => {
  const listed = filterVaccineRecords(records, { ...DEFAULT_VACCINE_FILTERS, ...filters });
  expect(listed.map(({ id }) => id)).toEqual(ids);
});

const print = (mode: 'single' | 'animal', shown = records) =>
  buildVaccinationDocument({
    mode,
    records: shown,
    animalName: 'Lua',
    company: createDefaultCompanyProfile(),
    responsibleProfessional: { fullName: 'Ana <Vet>', crmv: 'CRMV-SP 1' },
  });

// The first record is signed by Rui, the second by the same name as the signed-in professional.
// The angle brackets in that name also prove that it is escaped.
it("certifies with the professional's registration only what bears her name", () => {
  expect(print('single', records.slice(0, 1))).not.toContain('CRMV-SP 1');
  expect(print('single', records.slice(1))).toContain('Ana &lt;Vet&gt; · CRMV-SP 1');
});

it.each([
  ['vaccine_1', false],
  ['vaccine_encounter_e1_i1_a1', true],
])('names whoever prints the booklet for the dose %s that names nobody: %s', (id, isNamed) => {
  const given = records.slice(0, 1).map((record) => ({ ...record, id, responsibleName: '' }));
  expect(print('animal', given).includes('Ana &lt;Vet&gt;')).toBe(isNamed);
});

it('marks in the booklet only the booster that is still to be given', () => {
  // With no match at all, `match` gives null and the length check fails, so a booklet without any
  // warning can't pass.
  expect(print('animal').match(/\(vencido\)/g)).toHaveLength(1);
});

it.each([
  ['L-77', true],
  ['CAD-373CCD00', false],
  // Of an invoice that names none.
  ['DOC-48213-001', false],
])('certifies of a visit the lot %s: %s', (batchNumber, isNamed) => {
  // The visit's id is what makes the lot be checked; the same number on a record without one would
  // be printed as it stands.
  const given = records.slice(0, 1).map((record) => ({ ...record, encounterId: 'e1', batchNumber }));
  expect(
    [print('single', given), print('animal', given)].map((paper) => paper.includes(batchNumber)),
  ).toEqual([isNamed, isNamed]);
});
