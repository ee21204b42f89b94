/*
 * Supplies the built-in option lists and turns whatever was stored into a complete set of them. A
 * stored value enters as unknown, each list that isn't an array is replaced by its default, and
 * the entries are then cleaned. Species, sex and status lose only blank or non-text entries and
 * keep their order, while the other lists also go through normalizeOptionList. Nothing here reads
 * or writes storage.
 */
import type { Refusal } from '@/lib/refusal.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { asPlainObject, isNonBlankText, storedFields } from '@/lib/values.ts';

/** The option lists that the clinic edits; one value, shared by the animal and the encounter screens. */
export interface AnimalCatalogs {
  species: string[];
  breeds: string[];
  coats: string[];
  sex: string[];
  /**
   * These are codes that other code compares literally, such as 'obito' in filterAnimals, so
   * normalizing leaves their spelling and order alone.
   */
  status: string[];
  locations: string[];
  encounterTags: string[];
  vitalOptions: VitalOptions;
}

export type SharedOptionList = 'breeds' | 'coats' | 'locations' | 'encounterTags';

/** For modules that edit lists of their own in the shared value. */
export interface SharedOptionLists {
  /**
   * The change is a function from the present list to the new one, and must return a new array
   * because its input is readonly. The promise can resolve to a Refusal, so callers have to check
   * the result before using catalogs.
   */
  changeList(
    kind: SharedOptionList,
    change: (options: readonly string[]) => string[],
  ): Promise<{ success: true; catalogs: AnimalCatalogs } | Refusal>;
}

interface VitalOptions {
  pulso: string[];
  mucosas: string[];
  abdome: string[];
  motility: string[];
}

/**
 * Builds new arrays on each call, so a caller that alters its copy can't spoil the defaults for
 * the next one.
 */
export function defaultAnimalCatalogs(): AnimalCatalogs {
  return {
    species: ['Equino'],
    breeds: [
      'Appaloosa',
      'Brasileiro de Hipismo',
      'Campolina',
      'Crioulo',
      'Lusitano',
      'Mangalarga',
      'Mangalarga Marchador',
      'Paint Horse',
      'Pampa',
      'Pônei Brasileiro',
      'Puro-Sangue Árabe',
      'Puro-Sangue Inglês',
      'Quarto de Milha',
    ],
    coats: [
      'Alazã',
      'Alazã Amarilha',
      'Alazã Tostada',
      'Baia',
      'Baia Amarilha',
      'Bragada',
      'Branca',
      'Castanha',
      'Lobuna',
      'Moura',
      'Pampa',
      'Perlina',
      'Preta',
      'Rosilha',
      'Ruã',
      'Tordilha',
      'Tordilha Negra',
      'Zaina',
    ],
    sex: ['nao_informado', 'macho', 'femea', 'castrado', 'femea_prenha'],
    status: ['ativo', 'inativo', 'obito'],
    locations: ['campo', 'clinica', 'haras', 'outro'],
    encounterTags: [
      'Cirurgia',
      'Exame',
      'Odontologia',
      'Preventivo',
      'Reprodução',
      'Retorno',
      'Urgência',
      'Vacinação',
    ],
    vitalOptions: {
      pulso: ['Ausente', 'Filiforme', 'Forte', 'Fraco', 'Médio'],
      mucosas: ['Cianóticas', 'Congestas', 'Hemorrágicas', 'Ictéricas', 'Pálidas', 'Róseas'],
      abdome: ['Distendido', 'Normal', 'Retraído', 'Tenso', 'Timpânico'],
      motility: ['Aumentada', 'Ausente', 'Normal', 'Reduzida'],
    },
  };
}

/**
 * Base sensitivity sorts "Árabe" among the A's, where a plain sort by code unit would put it after
 * "Z".
 */
const optionCollator = new Intl.Collator('pt-BR', { sensitivity: 'base' });

/** Trimmed and sorted; of options that differ only in accents or case, the first stays. */
export function normalizeOptionList(options: readonly unknown[]): string[] {
  // Keyed by folded text, with the spelling to show as value: ['crioulo', 'Crioulo', 'Árabe'] ends
  // as ['Árabe', 'crioulo']. The Set below drops identical strings first, so folding runs once per
  // distinct spelling.
  const byFoldedText = new Map<string, string>();
  // Ten thousand animals carry a few dozen breeds.
  for (const option of [...new Set(options)].filter(isNonBlankText)) {
    const folded = foldSearchText(option);
    if (!byFoldedText.has(folded)) byFoldedText.set(folded, option.trim());
  }
  return [...byFoldedText.values()].sort(optionCollator.compare);
}

/**
 * The spread comes first, so other top-level fields survive and the cleaned lists override their
 * raw versions. The vitalOptions object is rebuilt from its four lists, which drops any other key
 * inside it.
 */
export function normalizeAnimalCatalogs(value: unknown): AnimalCatalogs {
  const stored = storedFields<AnimalCatalogs>(value);
  const vitalOptions = storedFields<VitalOptions>(stored.vitalOptions);
  const defaults = defaultAnimalCatalogs();
  return {
    ...asPlainObject(value),
    species: listOr(stored.species, defaults.species).filter(isNonBlankText),
    sex: listOr(stored.sex, defaults.sex).filter(isNonBlankText),
    status: listOr(stored.status, defaults.status).filter(isNonBlankText),
    breeds: normalizeOptionList(listOr(stored.breeds, defaults.breeds)),
    coats: normalizeOptionList(listOr(stored.coats, defaults.coats)),
    locations: normalizeOptionList(listOr(stored.locations, defaults.locations)),
    encounterTags: normalizeOptionList(listOr(stored.encounterTags, defaults.encounterTags)),
    vitalOptions: {
      pulso: normalizeOptionList(listOr(vitalOptions.pulso, defaults.vitalOptions.pulso)),
      mucosas: normalizeOptionList(listOr(vitalOptions.mucosas, defaults.vitalOptions.mucosas)),
      abdome: normalizeOptionList(listOr(vitalOptions.abdome, defaults.vitalOptions.abdome)),
      motility: normalizeOptionList(listOr(vitalOptions.motility, defaults.vitalOptions.motility)),
    },
  };
}

/** A list that the clinic emptied stays empty. */
function listOr(value: unknown, fallback: readonly string[]): readonly unknown[] {
  // Only the container is checked, so entries may still be of any type and callers must filter
  // them. An array of nothing but blanks counts as a list and ends up empty, not as the default.
  return Array.isArray(value) ? value : fallback;
}
