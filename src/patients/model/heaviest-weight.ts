import { foldSearchText } from '@/lib/search-text.ts';

/** In kilograms. A horse of "4655" is one of 465,5, a dog of "331" one of 33,1: they would get ten times their dose. */
const HEAVIEST: readonly (readonly [species: RegExp, kilograms: number])[] = [
  [/^(equin[ao]|cavalo|egua|muar|mula|burro|asinin[ao]|jument[ao]|bovin[ao]|boi|vaca)$/, 2000],
  [/^(canin[ao]|cao|cachorr[ao]|cadela)$/, 150],
  [/^(felin[ao]|gat[ao])$/, 30],
];

/** Above that, the weight of an animal was mistyped. The species is free text: a cat is a "Felino", "felina" or "gato". */
export function heaviestWeightOf(species: string): number {
  const name = foldSearchText(species);
  return HEAVIEST.find(([named]) => named.test(name))?.[1] ?? Number.POSITIVE_INFINITY;
}
