import type { Encounter } from './encounter.ts';
import type { EncounterItem } from './item.ts';

type Animals = Pick<Encounter, 'animalIds'>;

/** The one animal that was chosen by mistake, and the one that has taken its place. */
export function findReplacement(
  before: Animals,
  after: Animals,
): { replacedId: string; animalId: string } | undefined {
  const [replacedId, another] = before.animalIds.filter((id) => !after.animalIds.includes(id));
  const [animalId, third] = after.animalIds.filter((id) => !before.animalIds.includes(id));
  return replacedId && animalId && !another && !third ? { replacedId, animalId } : undefined;
}

/**
 * A line as it stands once another animal has taken the place of the one that was chosen by mistake. Left with that one,
 * its vaccination was billed, and in nobody's history.
 */
export function passToReplacement(line: EncounterItem, before: Animals, after: Animals): EncounterItem {
  const replacement = findReplacement(before, after);
  return line.animalId && line.animalId === replacement?.replacedId
    ? { ...line, animalId: replacement.animalId }
    : line;
}
