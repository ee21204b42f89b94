/** In kilograms. A horse of "4655" is one of 465,5, and would get ten times its dose. */
const HEAVIEST: Readonly<Partial<Record<string, number>>> = { Equino: 2000 };

/** Above that, the weight of an animal was mistyped. */
export function heaviestWeightOf(species: string): number {
  return HEAVIEST[species] ?? Number.POSITIVE_INFINITY;
}
