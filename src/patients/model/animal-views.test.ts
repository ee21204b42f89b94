import { anAnimal, anEncounter } from '@tests/support/records.ts';
import { expect, it, vi } from 'vitest';
import { normalizeVaccineRecord } from '@/clinical/model/vaccine.ts';
import { type Encounter, splitEncounterByAnimal } from '@/encounters/domain/model/encounter.ts';
import { clinicalHistoryOf, summarizeVaccines } from './animal-history.ts';
import { buildAnimalIdentities, formatAnimalDescriptor, toAnimalIdentity } from './animal-identity.ts';
import { DEFAULT_ANIMAL_FILTERS, filterAnimals } from './animal-list.ts';
import type { AnimalPhoto } from './animal-photo.ts';
import { animalInitials, type PhotoLoadStatus, resolveAnimalPhotoStatus } from './animal-photo-status.ts';

const photo: AnimalPhoto = { fileName: '', mimeType: '', size: 0, updatedAt: '' };

it.each<[Partial<AnimalPhoto> | null, PhotoLoadStatus, string]>([
  [null, 'idle', 'missing'],
  [{}, 'idle', 'missing'],
  [{ uploadStatus: 'failed_permanent', localBlobKey: 'k' }, 'loading', 'failed'],
  [{ uploadStatus: 'pending', localBlobKey: 'k' }, 'error', 'unavailable'],
  [{ uploadStatus: 'pending', localBlobKey: 'k' }, 'loading', 'pending-sync'],
  [{ localBlobKey: 'k' }, 'missing', 'unavailable'],
])('a photo %j that is not shown, loading: %s, is %s', (known, loadStatus, status) => {
  expect(resolveAnimalPhotoStatus(known && { ...photo, ...known }, false, loadStatus)).toBe(status);
});

it('shows animals that are known by copied names alone', () => {
  const animals = [anAnimal({ id: 'a', name: 'Estrela', sex: 'macho', breed: 'Crioulo', coat: ' ' })];
  const named = { animalIds: ['a', ' '], animalNames: ['Outra', 'Trovão', 'Lua'], animals };
  const identities = buildAnimalIdentities(named);
  expect(identities.map(({ animalId, nome }) => [animalId, nome])).toEqual([
    ['a', 'Estrela'],
    ['animal-snapshot-1', 'Trovão'],
    ['animal-snapshot-2', 'Lua'],
  ]);
  expect(identities.map(formatAnimalDescriptor)).toEqual(['Crioulo · Equino · Garanhão', '', '']);
  expect(toAnimalIdentity(null)).toMatchObject({ animalId: 'Animal não identificado' });
  expect([' estrela do sul', ''].map(animalInitials)).toEqual(['ED', 'AN']);
});

it('hides dead animals until somebody looks for them', () => {
  const animals = [
    anAnimal({ id: 'alive', normalizedSearch: 'estrela' }),
    anAnimal({ id: 'dead', status: 'obito', normalizedSearch: 'egua baia' }),
  ];
  const find = (filters: object) =>
    filterAnimals(animals, { ...DEFAULT_ANIMAL_FILTERS, ...filters }).map(({ id }) => id);
  expect([find({}), find({ search: ' ÉGUA' }), find({ status: 'obito' })]).toEqual([
    ['alive'],
    ['dead'],
    ['dead'],
  ]);
});

it("lists a shared visit once, as the animal's own part", () => {
  const withNotes = (encounter: Encounter): Encounter => ({
    ...encounter,
    clinicalRecord: { ...encounter.clinicalRecord, diagnosis: 'Cólica' },
  });
  const shared = withNotes(anEncounter({ id: 'shared', animalIds: ['a', 'b'], encounterDate: '2026-03-01' }));
  const { rootEncounter, childEncounters } = splitEncounterByAnimal(shared);
  const later = withNotes(anEncounter({ id: 'later', animalIds: ['a'], encounterDate: '2026-03-02' }));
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
  expect(clinicalHistoryOf('a', [rootEncounter]).map(({ id }) => id)).toEqual(['shared']);
});

it.each([
  [['2026-01-10', '2026-05-10', '2026-04-10'], '2026-04-10', 1],
  [['2026-02-10', '2026-01-10'], '2026-01-10', 2],
  [['2026-03-10', null], '2026-03-10', 0],
])('of the boosters %j, %s is next and %i overdue', (boosters, nextBoosterAt, overdueBoosters) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T13:00:00.000Z') });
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
