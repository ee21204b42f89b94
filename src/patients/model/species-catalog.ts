/*
 * Holds the breeds and coats that can be suggested for each species, and decides whether a breed
 * may stay when an animal has a given species. Both functions go through the same map: the lookup
 * folds the species name and falls back to empty lists, and the breed check builds on that lookup
 * before it searches the other species. The data is constant, and its lists are handed out as they
 * are, without copying.
 */
import { foldSearchText } from '@/lib/search-text.ts';

/** What the animal form suggests for a species, besides the clinic's own lists. */
export interface SpeciesCatalogEntry {
  readonly breeds: readonly string[];
  readonly coats: readonly string[];
}

/**
 * Shared by `equino` and `muar`, so a coat added here shows up for both; `asinino` has its own
 * list.
 */
const VIDODA_COATS = [
  'Alazão',
  'Castanho',
  'Baio',
  'Preto',
  'Tordilho',
  'Rosilho',
  'Lobuno',
  'Gateado',
  'Pampa',
  'Branco',
];

/** By folded species name. */
export const SPECIES_CATALOG: ReadonlyMap<string, SpeciesCatalogEntry> = new Map([
  [
    'equino',
    {
      breeds: [
        'Quarto de Milha',
        'Mangalarga Marchador',
        'Mangalarga',
        'Crioulo',
        'Campolina',
        'Brasileiro de Hipismo',
        'Puro Sangue Inglês',
        'Puro Sangue Lusitano',
        'Árabe',
        'Andaluz',
        'Appaloosa',
        'Paint Horse',
        'Pampa',
        'Pantaneiro',
        'Pônei',
        'Bretão',
        'Percheron',
      ],
      coats: VIDODA_COATS,
    },
  ],
  ['muar', { breeds: ['Mula', 'Bardoto'], coats: VIDODA_COATS }],
  [
    'asinino',
    {
      breeds: ['Pêga', 'Nordestino', 'Brasileiro'],
      coats: ['Preto', 'Cinza', 'Pardo', 'Tordilho', 'Castanho'],
    },
  ],
  [
    'bovino',
    {
      breeds: [
        'Nelore',
        'Gir',
        'Girolando',
        'Holandês',
        'Jersey',
        'Angus',
        'Brahman',
        'Guzerá',
        'Senepol',
        'Tabapuã',
        'Brangus',
        'Canchim',
        'Sindi',
      ],
      coats: [
        'Branco',
        'Preto',
        'Vermelho',
        'Pardo',
        'Castanho',
        'Amarelo',
        'Cinza',
        'Malhado (preto e branco)',
        'Malhado (vermelho e branco)',
      ],
    },
  ],
  [
    'canino',
    {
      breeds: [
        'SRD (vira-lata)',
        'Shih Tzu',
        'Yorkshire',
        'Poodle',
        'Lhasa Apso',
        'Maltês',
        'Spitz Alemão (Lulu da Pomerânia)',
        'Pug',
        'Pinscher',
        'Dachshund (Salsicha)',
        'Bulldog Francês',
        'Buldogue Inglês',
        'Labrador',
        'Golden Retriever',
        'Pastor Alemão',
        'Rottweiler',
        'Border Collie',
        'Beagle',
        'Boxer',
        'Pit Bull',
      ],
      coats: [
        'Preto',
        'Branco',
        'Caramelo',
        'Marrom',
        'Cinza',
        'Dourado',
        'Creme',
        'Tigrado',
        'Malhado',
        'Tricolor',
        'Rajado',
      ],
    },
  ],
  [
    'felino',
    {
      breeds: [
        'SRD (vira-lata)',
        'Persa',
        'Siamês',
        'Maine Coon',
        'Ragdoll',
        'Angorá',
        'Sphynx',
        'British Shorthair',
        'American Shorthair',
        'Bengal',
      ],
      coats: [
        'Preto',
        'Branco',
        'Cinza',
        'Laranja',
        'Tigrado',
        'Malhado',
        'Tricolor',
        'Escama de tartaruga',
        'Bicolor',
      ],
    },
  ],
]);

/** A breed that only other species have goes with them: a dog would stay a "Mangalarga". */
export function breedWithin(species: string, breed: string): string {
  // Compares the exact text: "mangalarga" in lower case matches no entry and so counts as a breed
  // that the catalog doesn't know.
  const hasBreed = ({ breeds }: SpeciesCatalogEntry) => breeds.includes(breed);
  // With "canino", "Mangalarga" is found only under `equino` and becomes an empty text, while "SRD
  // (vira-lata)" stays for "felino" because that species lists it too. A breed found nowhere was
  // typed freely and is kept. For a species outside the map the first test fails, so a catalogued
  // breed is cleared there.
  return hasBreed(getSpeciesCatalog(species)) || ![...SPECIES_CATALOG.values()].some(hasBreed) ? breed : '';
}

/**
 * Folding is applied to the argument only, so a new key in the map must already be written in
 * folded form or it will never be found. An unknown or empty species yields empty lists, which
 * spares callers a check for undefined.
 */
export function getSpeciesCatalog(species: string): SpeciesCatalogEntry {
  return SPECIES_CATALOG.get(foldSearchText(species)) ?? { breeds: [], coats: [] };
}
