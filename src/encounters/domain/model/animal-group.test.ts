/*
 * Checks how a visit with several animals is split into a master and a child for each, and what
 * becomes of records that are not to be split. Both tests start from a fresh record and follow the
 * results through names, ids and group data.
 */
import { expect, it } from 'vitest';
import { splitEncounterByAnimal } from './animal-group.ts';
import { createAnimalClinicalSnapshot, createEncounterRecord, type Encounter } from './encounter.ts';
import { createEmptyVitalSigns } from './vital-signs.ts';

/**
 * The fixed id lets the tests spell out the ids of the children, which are derived from it.
 */
function anEncounter(fields: Partial<Encounter>): Encounter {
  const record = createEncounterRecord('c1', 'Haras Sol', 'u1', {
    encounterNumber: '',
    initialStatus: 'quote',
  });
  return { ...record, id: 'e1', ...fields };
}

it('gives each animal its own name, vital signs and place, and leaves files with the master', () => {
  const { rootEncounter, childEncounters } = splitEncounterByAnimal(
    anEncounter({
      animalIds: ['a1', 'a1', ' ', 'a2', 'a3'],
      animalNames: ['Lua', 'Lua', '', 'Sol'],
      vitalSigns: { a2: { ...createEmptyVitalSigns(), fc: 40 } },
      animalClinicalSnapshots: { a2: createAnimalClinicalSnapshot('a2', 'e1', '', '') },
      attachments: [
        {
          id: 'f1',
          fileName: 'raio-x.png',
          mimeType: 'image/png',
          size: 1,
          description: '',
          animalId: null,
          contentHash: '',
          createdAt: '',
        },
      ],
      raw: { imported: true },
    }),
  );

  // The repeated and the blank id fall away, but names are looked up at the stored places: a2
  // stands at 3 and gets Sol, a3 stands at 4, where no name is, and gets an empty one.
  expect(rootEncounter).toMatchObject({
    animalIds: ['a1', 'a2', 'a3'],
    animalNames: ['Lua', 'Sol', ''],
    attachments: [{ id: 'f1' }],
    groupMeta: {
      kind: 'master',
      groupId: 'e1',
      masterEncounterId: 'e1',
      childEncounterIds: ['e1::animal::a1', 'e1::animal::a2', 'e1::animal::a3'],
      totalAnimals: 3,
    },
  });
  // The master keeps an empty name to hold the place of a3; the child, with one animal, has no
  // names at all.
  expect(childEncounters.map((child) => child.animalNames)).toEqual([['Lua'], ['Sol'], []]);
  expect(childEncounters[1]).toMatchObject({
    id: 'e1::animal::a2',
    animalIds: ['a2'],
    vitalSigns: { a2: { fc: 40 } },
    animalClinicalSnapshots: { a2: { encounterId: 'e1::animal::a2' } },
    attachments: [],
    groupMeta: { kind: 'child', parentEncounterId: 'e1', animalName: 'Sol', position: 2, totalAnimals: 3 },
    raw: { imported: true, derivedFromMasterEncounterId: 'e1' },
  });
  expect(childEncounters[0]?.vitalSigns).toEqual({});
});

it('keeps a child with its master, and makes a group that lost its other animals a single encounter', () => {
  const { rootEncounter: master, childEncounters } = splitEncounterByAnimal(
    anEncounter({ animalIds: ['a1', 'a2'], animalNames: ['Lua', 'Sol'] }),
  );
  // Two animals give two children, so the default is there for the type alone.
  const [child = master] = childEncounters;

  expect(splitEncounterByAnimal(child)).toEqual({ rootEncounter: child, childEncounters: [] });
  // The old group data is replaced as a whole, not amended. Both names are still stored, and a1
  // finds Lua at place 0.
  expect(splitEncounterByAnimal({ ...master, animalIds: ['a1'] }).rootEncounter.groupMeta).toMatchObject({
    kind: 'single',
    groupId: null,
    childEncounterIds: [],
    animalId: 'a1',
    animalName: 'Lua',
    totalAnimals: 1,
  });
});
