import { foldSearchText } from '@/lib/search-text.ts';

/** In kilograms. A horse of "4655" is one of 465,5, a dog of "331" one of 33,1: they would get ten times their dose. */
const HEAVIEST: ReadonlyMap<string, number> = new Map([
  ['equino', 2000],
  ['bovino', 2000],
  ['canino', 150],
  ['felino', 30],
]);

/** Above that, the weight of an animal was mistyped. */
export function heaviestWeightOf(species: string): number {
  return HEAVIEST.get(foldSearchText(species)) ?? Number.POSITIVE_INFINITY;
}
