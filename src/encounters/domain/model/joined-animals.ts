import { firstNonBlankText } from '@/lib/values.ts';
import type { Encounter } from './encounter.ts';

/**
 * Each of two people may have taken another animal into the visit, or out of it. The merged names run parallel to the
 * animals of whoever changed them last.
 */
export function joinAnimals<Visit extends Pick<Encounter, 'animalIds' | 'animalNames'>>(
  merged: Visit,
  versions: readonly Visit[],
): Visit {
  const last = versions.find(({ animalNames }) => animalNames === merged.animalNames) ?? merged;
  const known = [last, ...versions];
  const animalIds = [...new Set(known.flatMap((version) => version.animalIds))].filter((id) =>
    merged.animalIds.includes(id),
  );
  if (String(animalIds) === String(last.animalIds)) return { ...merged, animalIds };
  const nameOf = (id: string) =>
    firstNonBlankText(...known.map((version) => version.animalNames[version.animalIds.indexOf(id)]));
  return { ...merged, animalIds, animalNames: animalIds.map(nameOf) };
}
