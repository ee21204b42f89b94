/*
 * Works out which breeds, coats and species to offer, and what the clinic's list becomes when an
 * option is added, renamed or removed. The three edits store nothing: they return a new list with
 * a message, or call refuse, which must not return because no else branch follows it. Comparisons
 * go through isSameOption, so spellings that fold alike count as one option.
 */
import { refuse } from '@/lib/refusal.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import type { Animal } from './animal.ts';
import { type AnimalCatalogs, normalizeOptionList } from './animal-catalogs.ts';

/** The option lists that the animal form edits. */
export type AnimalOptionKind = 'breeds' | 'coats';

/**
 * Maps each list's key to the animal field that holds its value, plus the wording for messages.
 */
const WORDS = {
  breeds: { field: 'breed', title: 'Raça', withArticle: 'a raça' },
  coats: { field: 'coat', title: 'Pelagem', withArticle: 'a pelagem' },
} as const;

/** What the form offers: the clinic's list, and whatever its animals already carry. */
export function listAnimalOptions(
  kind: AnimalOptionKind,
  catalogs: AnimalCatalogs,
  animals: readonly Animal[],
): string[] {
  const { field } = WORDS[kind];
  // The clinic's list goes first because the first spelling wins: its "Crioulo" beats an animal's
  // "crioulo".
  return normalizeOptionList([...catalogs[kind], ...animals.map((animal) => animal[field])]);
}

export function listSpeciesOptions(animals: readonly Animal[]): string[] {
  return normalizeOptionList(animals.map(({ species }) => species));
}

export interface AnimalOptionChange {
  /** The clinic's list as it should now be stored. */
  options: string[];
  /** What to tell the user. */
  feedback: string;
}

/** `known` are the options on offer. */
export function addAnimalOption(
  kind: AnimalOptionKind,
  stored: readonly string[],
  known: readonly string[],
  value: string,
): AnimalOptionChange {
  const { title } = WORDS[kind];
  // Checks the options on offer, not just the stored list, so a breed that only an animal carries
  // is also taken.
  if (known.some(isSameOption(value))) refuse(`${title} já cadastrada.`);
  return { options: [...stored, value.trim()], feedback: `${title} cadastrada.` };
}

export function renameAnimalOption(
  kind: AnimalOptionKind,
  stored: readonly string[],
  known: readonly string[],
  { from, to }: { from: string; to: string },
): AnimalOptionChange {
  const { title } = WORDS[kind];
  const isOld = isSameOption(from);
  if (to.trim() === '') refuse('Informe um nome válido.');
  // Without the isOld test, correcting "Ponei" to "Pônei" would be refused as a duplicate of
  // itself.
  if (!isOld(to) && known.some(isSameOption(to))) refuse(`${title} já cadastrada.`);
  return {
    options: stored.map((option) => (isOld(option) ? to.trim() : option)),
    feedback: `${title} atualizada.`,
  };
}

export function removeAnimalOption(
  kind: AnimalOptionKind,
  stored: readonly string[],
  animals: readonly Animal[],
  value: string,
): AnimalOptionChange {
  const { field, title, withArticle } = WORDS[kind];
  const isRemoved = isSameOption(value);
  // One animal with the value in any accent or case blocks the removal.
  if (animals.some((animal) => isRemoved(animal[field]))) {
    refuse(`Não é possível excluir ${withArticle} porque há animais vinculados.`);
  }
  return { options: stored.filter((option) => !isRemoved(option)), feedback: `${title} excluída.` };
}

/** Accents and case make no other breed. */
export function isSameOption(value: string): (option: string) => boolean {
  // Folded once here, so testing a long list folds only its entries.
  const folded = foldSearchText(value);
  return (option) => foldSearchText(option) === folded;
}
