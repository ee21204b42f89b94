/*
 * Checks what an animal's page tells of its past: which visits are listed and with whose notes,
 * and which vaccine boosters are still ahead or overdue. The first test splits a real shared
 * visit, the second runs on a frozen day.
 */
import { anEncounter } from '@tests/support/records.ts';
import { expect, it, vi } from 'vitest';
import { splitEncounterByAnimal } from '@/encounters/domain/model/animal-group.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { clinicalHistoryOf, summarizeVaccines } from './animal-history.ts';
import { normalizeVaccineRecord } from './vaccine-record.ts';

it("lists a shared visit once, as the animal's own part", () => {
  const withNotes = (encounter: Encounter): Encounter => ({
    ...encounter,
    clinicalRecord: { ...encounter.clinicalRecord, diagnosis: 'Cólica' },
  });
  const shared = withNotes(anEncounter({ id: 'shared', animalIds: ['a', 'b'], encounterDate: '2026-03-01' }));
  const { rootEncounter, childEncounters } = splitEncounterByAnimal(shared);
  const later = withNotes(anEncounter({ id: 'later', animalIds: ['a'], encounterDate: '2026-03-02' }));
  // Only the root gets the new diagnosis; the part for `a` still holds the old copy. The list must
  // show the part's id with the root's text.
  const corrected = { ...rootEncounter.clinicalRecord, diagnosis: 'Laminite' };
  const all = [
    { ...rootEncounter, clinicalRecord: corrected },
    ...childEncounters,
    later,
    anEncounter({ animalIds: ['a'] }),
  ];
  const history = clinicalHistoryOf('a', all);
  expect(history.map(({ id, clinicalRecord }) => [id, clinicalRecord.diagnosis])).toEqual([
    ['later', 'Cólica'],
    ['shared::animal::a', 'Laminite'],
  ]);
  // Without a part for the animal in the list, the root itself stays.
  expect(clinicalHistoryOf('a', [rootEncounter]).map(({ id }) => id)).toEqual(['shared']);
});

it.each([
  [['2026-01-10', '2026-05-10', '2026-04-10'], '2026-04-10', 1],
  [['2026-02-10', '2026-01-10'], '2026-01-10', 2],
  [['2026-03-10', null], '2026-03-10', 0],
])('of the boosters %j, %s is next and %i overdue', (boosters, nextBoosterAt, overdueBoosters) => {
  // Against March 10, a booster due that day is next and not overdue. If all are past, as in the
  // second row, the earliest counts as next.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T13:00:00.000Z') });
  // The index serves as vaccine name, so no two records share one.
  const vaccines = boosters.map((date, vaccineName) =>
    normalizeVaccineRecord({ vaccineName, appliedAt: '2025-01-01', nextBoosterAt: date }),
  );
  expect(summarizeVaccines(vaccines, { status: 'ativo' })).toMatchObject({
    lastVaccineAt: '2025-01-01',
    nextBoosterAt,
    overdueBoosters,
  });
  vi.useRealTimers();
});
