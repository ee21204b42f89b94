/*
 * Keeps a list of product categories as differences from a built-in list: names added and built-in
 * names hidden. A stored dictionary is read by normalizeCategoryDictionary, changed by addCategory
 * and removeCategory, which return new dictionaries, and merged with the categories in use by
 * listCategories. Names are compared through foldCategoryName, so case and outer spaces do not
 * matter.
 */
import { listOf } from '@/lib/stored-values.ts';
import { isNonBlankText, storedFields } from '@/lib/values.ts';
import type { Product } from './product-record.ts';

export const CATEGORY_DICTIONARY_KEY = 'products.categoryDictionary.v1';

/** What every clinic begins with. */
export const BUILT_IN_CATEGORIES = [
  'Medicamento',
  'Antinióricos',
  'Vacinas',
  'AINE´s',
  'Fluidoterapia',
  'Antibiótico',
  'Anti-inflamatório',
  'Antiparasitário',
  'Suplemento',
  'Vacina',
  'Higiene',
  'Material Cirúrgico',
  'Material de Consumo',
  'Produto XML',
  'Outro',
] as const;

/** How this device's list of categories differs from the built-in one. */
export interface CategoryDictionary {
  custom: readonly string[];
  hiddenBuiltIns: readonly string[];
}

/**
 * Used for sorting alone: it treats accented and plain letters as equal, which foldCategoryName
 * does not.
 */
const categoryOrder = new Intl.Collator('pt-BR', { sensitivity: 'base' });

export function normalizeCategoryDictionary(value: unknown): CategoryDictionary {
  const stored = storedFields<CategoryDictionary>(value);
  // What is no text becomes an empty name, which dedupeCategoryNames then drops.
  const readNames = (names: unknown) =>
    dedupeCategoryNames(listOf(names, (name) => (isNonBlankText(name) ? name : '')));
  // A hidden name that matches no built-in category is dropped, as there is nothing for it to
  // hide.
  return {
    custom: readNames(stored.custom),
    hiddenBuiltIns: readNames(stored.hiddenBuiltIns).filter(isBuiltInCategory),
  };
}

/** Accents count: "Soros" and "Sorós" are two categories. */
export function foldCategoryName(name: string): string {
  return name.trim().toLocaleLowerCase('pt-BR');
}

/**
 * The first spelling wins and the order stays: " Vacina" and "VACINA" give just "Vacina".
 */
export function dedupeCategoryNames(names: readonly string[]): string[] {
  const byKey = new Map<string, string>();
  for (const name of names) {
    const key = foldCategoryName(name);
    if (key && !byKey.has(key)) byKey.set(key, name.trim());
  }
  return [...byKey.values()];
}

export function isBuiltInCategory(name: string): boolean {
  return BUILT_IN_CATEGORIES.some((builtIn) => isSameCategory(builtIn, name));
}

export function isSameCategory(a: string, b: string): boolean {
  return foldCategoryName(a) === foldCategoryName(b);
}

/** What a form offers: a category that some product has is never missing. */
export function listCategories(
  { custom, hiddenBuiltIns }: CategoryDictionary,
  products: readonly Pick<Product, 'category'>[],
): string[] {
  const shown = BUILT_IN_CATEGORIES.filter((name) => !hasCategory(hiddenBuiltIns, name));
  const used = products.map(({ category }) => category);
  // The order of the spread decides the spelling: built-in before custom before used. A hidden
  // category comes back here while a product has it. Sorting in place is harmless, since the
  // deduplicated array is new.
  return dedupeCategoryNames([...shown, ...custom, ...used]).sort(categoryOrder.compare);
}

/**
 * A built-in name is only unhidden, never stored as custom; a custom double of it is removed on
 * the way.
 */
export function addCategory(dictionary: CategoryDictionary, name: string): CategoryDictionary {
  const { custom, hiddenBuiltIns } = dictionary;
  return {
    custom: isBuiltInCategory(name) ? withoutCategory(custom, name) : dedupeCategoryNames([...custom, name]),
    hiddenBuiltIns: withoutCategory(hiddenBuiltIns, name),
  };
}

/**
 * Built-in names cannot be deleted, so they are hidden in their built-in spelling: "vacina" hides
 * "Vacina" and leaves "Vacinas".
 */
export function removeCategory(dictionary: CategoryDictionary, name: string): CategoryDictionary {
  const { custom, hiddenBuiltIns } = dictionary;
  const builtIn = BUILT_IN_CATEGORIES.filter((each) => isSameCategory(each, name));
  return {
    custom: withoutCategory(custom, name),
    hiddenBuiltIns: dedupeCategoryNames([...hiddenBuiltIns, ...builtIn]),
  };
}

function hasCategory(names: readonly string[], name: string): boolean {
  return names.some((each) => isSameCategory(each, name));
}

function withoutCategory(names: readonly string[], name: string): string[] {
  return names.filter((each) => !isSameCategory(each, name));
}
