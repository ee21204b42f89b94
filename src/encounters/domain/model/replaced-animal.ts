import type { Encounter } from './encounter.ts';
import type { EncounterItem } from './item.ts';

/**
 * A line as it stands once another animal has taken the place of the one that was chosen by mistake. Left with that one,
 * its vaccination was billed, and in nobody's history.
 */
export function passToReplacement(
  line: EncounterItem,
  before: Pick<Encounter, 'animalIds'>,
  after: Pick<Encounter, 'animalIds'>,
): EncounterItem {
  const [gone, another] = before.animalIds.filter((id) => !after.animalIds.includes(id));
  const [animalId, third] = after.animalIds.filter((id) => !before.animalIds.includes(id));
  const isReplaced = gone && animalId && !another && !third;
  return isReplaced && line.animalId === gone ? { ...line, animalId } : line;
}
