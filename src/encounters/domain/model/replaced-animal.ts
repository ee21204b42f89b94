import type { Encounter } from './encounter.ts';
import type { EncounterItem } from './item.ts';

type Animals = Pick<Encounter, 'animalIds' | 'replacedAnimals'>;

/** The one animal that was chosen by mistake, and the one that has taken its place. */
export function findReplacement(
  before: Animals,
  after: Animals,
): { replacedId: string; animalId: string } | undefined {
  const [replacedId, another] = before.animalIds.filter((id) => !after.animalIds.includes(id));
  const [animalId, third] = after.animalIds.filter((id) => !before.animalIds.includes(id));
  return replacedId && animalId && !another && !third ? { replacedId, animalId } : undefined;
}

/** The visit as edited, with what its lines have to know of that. */
export function rememberReplacement<Visit extends Animals>(visit: Visit, before: Animals): Visit {
  const { replacedId = '', animalId = '' } = findReplacement(before, visit) ?? {};
  const replaced = { ...visit.replacedAnimals, ...(replacedId && { [replacedId]: animalId }) };
  if (Object.keys(replaced).length === 0) return visit;
  const inPlace = Object.entries(replaced)
    // Seen after all, an animal keeps its own lines.
    .filter(([id]) => !visit.animalIds.includes(id))
    .map(([id, other]) => [id, other === replacedId ? animalId : other]);
  return { ...visit, replacedAnimals: Object.fromEntries(inPlace) };
}

/**
 * A line as it stands once another animal has taken the place of the one that was chosen by mistake. Left with that one,
 * its vaccination was billed, and in nobody's history.
 */
export function passToReplacement(
  line: EncounterItem,
  { animalIds, replacedAnimals }: Animals,
): EncounterItem {
  const { animalId } = line;
  const inPlace = animalId && !animalIds.includes(animalId) && replacedAnimals?.[animalId];
  return inPlace && animalIds.includes(inPlace) ? { ...line, animalId: inPlace } : line;
}
