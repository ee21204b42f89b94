import { asPlainObject, firstNonBlankText, isNonBlankText } from '@/lib/values.ts';
import type { Encounter } from './encounter.ts';

export const CHILD_ENCOUNTER_ID_SEPARATOR = '::animal::';

/** Place of a record in an encounter with several animals: one master, and a child for each animal. */
export interface GroupMeta {
  kind: 'single' | 'master' | 'child';
  groupId: string | null;
  /** A master names itself. */
  masterEncounterId: string | null;
  parentEncounterId: string | null;
  /** In the order of the animals. */
  childEncounterIds: string[];
  animalId: string | null;
  animalName: string;
  /** From 1. */
  position: number;
  totalAnimals: number;
}

export function createSingleEncounterGroupMeta(): GroupMeta {
  return {
    kind: 'single',
    groupId: null,
    masterEncounterId: null,
    parentEncounterId: null,
    childEncounterIds: [],
    animalId: null,
    animalName: '',
    position: 1,
    totalAnimals: 1,
  };
}

export function buildChildEncounterId(masterEncounterId: string, animalId: string): string {
  return `${masterEncounterId}${CHILD_ENCOUNTER_ID_SEPARATOR}${animalId}`;
}

/** What an earlier version left out of a stored group is as for a single animal. */
export function readGroupMeta(encounterId: string, value: unknown): GroupMeta {
  const groupMeta = { ...createSingleEncounterGroupMeta(), ...asPlainObject(value) };
  const { childEncounterIds } = groupMeta;
  return markChildGroupMeta(encounterId, {
    ...groupMeta,
    childEncounterIds: Array.isArray(childEncounterIds) ? childEncounterIds.filter(isNonBlankText) : [],
  });
}

/** The id tells a child even where its stored group says otherwise. */
export function markChildGroupMeta(encounterId: string, groupMeta: GroupMeta): GroupMeta {
  const isChild = encounterId.includes(CHILD_ENCOUNTER_ID_SEPARATOR);
  return isChild && groupMeta.kind !== 'child' ? { ...groupMeta, kind: 'child' } : groupMeta;
}

export function isChildEncounter(encounter: Pick<Encounter, 'id' | 'groupMeta'>): boolean {
  return markChildGroupMeta(encounter.id, encounter.groupMeta).kind === 'child';
}

export function isRootEncounter(encounter: Pick<Encounter, 'id' | 'groupMeta'>): boolean {
  return !isChildEncounter(encounter);
}

/** `position` is the animal's place in the encounter's `animalIds`. */
export function resolveSplitAnimalName(
  { animalNames, groupMeta }: Pick<Encounter, 'animalNames' | 'groupMeta'>,
  animalId: string,
  position: number,
): string {
  return firstNonBlankText(
    animalNames[position],
    groupMeta.animalId === animalId ? groupMeta.animalName : '',
  );
}

export interface EncounterSplit {
  rootEncounter: Encounter;
  childEncounters: Encounter[];
}

/**
 * Gives each animal of a visit an encounter of its own, for its history, its prints and the reports. A child
 * stays with its master: on its own, it would list the visit twice in the animal's history.
 */
export function splitEncounterByAnimal(encounter: Encounter): EncounterSplit {
  const animalIds = [...new Set(encounter.animalIds.filter(isNonBlankText))];
  // Names stand where the stored ids stand: looked up among the distinct ids, a patient gets another's name.
  const animalNames = animalIds.map((animalId) =>
    resolveSplitAnimalName(encounter, animalId, encounter.animalIds.indexOf(animalId)),
  );
  if (animalIds.length > 1 && isRootEncounter(encounter)) {
    return splitGroup({ ...encounter, animalIds, animalNames });
  }
  const [animalId = null] = animalIds;
  const [animalName = ''] = animalNames;
  return {
    rootEncounter: {
      ...encounter,
      animalIds,
      animalNames: animalNames.some(isNonBlankText) ? animalNames : [],
      groupMeta: isChildEncounter(encounter)
        ? encounter.groupMeta
        : { ...createSingleEncounterGroupMeta(), animalId, animalName },
    },
    childEncounters: [],
  };
}

function splitGroup(master: Encounter): EncounterSplit {
  const groupId = firstNonBlankText(master.groupMeta.groupId, master.id);
  const childEncounters = master.animalIds.map((animalId, index) =>
    createChildEncounter(master, groupId, animalId, index),
  );
  const groupMeta: GroupMeta = {
    ...createSingleEncounterGroupMeta(),
    kind: 'master',
    groupId,
    masterEncounterId: master.id,
    childEncounterIds: childEncounters.map((child) => child.id),
    totalAnimals: master.animalIds.length,
  };
  return { rootEncounter: { ...master, groupMeta }, childEncounters };
}

/** Files and billing stay with the master: copied, they would be uploaded and charged once for each animal. */
function createChildEncounter(
  master: Encounter,
  groupId: string,
  animalId: string,
  index: number,
): Encounter {
  const id = buildChildEncounterId(master.id, animalId);
  const animalName = master.animalNames[index] ?? '';
  const vitalSigns = master.vitalSigns[animalId];
  const snapshot = master.animalClinicalSnapshots[animalId];
  return {
    ...master,
    id,
    animalIds: [animalId],
    animalNames: animalName === '' ? [] : [animalName],
    vitalSigns: vitalSigns ? { [animalId]: { ...vitalSigns } } : {},
    animalClinicalSnapshots: snapshot ? { [animalId]: { ...snapshot, encounterId: id } } : {},
    attachments: [],
    financialSnapshot: null,
    groupMeta: {
      kind: 'child',
      groupId,
      masterEncounterId: master.id,
      parentEncounterId: master.id,
      childEncounterIds: [],
      animalId,
      animalName,
      position: index + 1,
      totalAnimals: master.animalIds.length,
    },
    raw: { ...master.raw, derivedFromMasterEncounterId: master.id },
  };
}
