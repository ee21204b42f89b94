import { isChildEncounter } from '@/encounters/domain/model/animal-group.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { firstNonBlankText } from '@/lib/values.ts';

const SHOWN = 10;

/**
 * The latest visits to the same animals. A visit to several of them has a record for each beside its own, which would
 * list it once more.
 */
export function listPastEncounters(openId: string, encounters: readonly Encounter[]): Encounter[] {
  const visits = new Map<string, Encounter>();
  for (const encounter of encounters) {
    const id = visitIdOf(encounter);
    if (id !== openId && !(visits.has(id) && isChildEncounter(encounter))) visits.set(id, encounter);
  }
  return [...visits.values()].sort((a, b) => compareCodeUnits(dateOf(b), dateOf(a))).slice(0, SHOWN);
}

function visitIdOf(encounter: Encounter): string {
  return isChildEncounter(encounter)
    ? firstNonBlankText(encounter.groupMeta.masterEncounterId, encounter.id)
    : encounter.id;
}

function dateOf({ encounterDate, openedAt, updatedAt, createdAt }: Encounter): string {
  return firstNonBlankText(encounterDate, openedAt, updatedAt, createdAt);
}
