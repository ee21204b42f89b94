const nameCollator = new Intl.Collator('pt-BR', {
  sensitivity: 'base',
  numeric: true,
  ignorePunctuation: true,
});

/** Brazilian order of names: accents and case don't count, "Baia 2" comes before "Baia 10". */
export function compareAlphaNumeric(a: string, b: string): number {
  return nameCollator.compare(a, b);
}

export function sortByNameAlphaNumeric<T extends { name?: unknown }>(items: readonly T[]): T[] {
  return [...items].sort((a, b) => compareAlphaNumeric(String(a.name ?? ''), String(b.name ?? '')));
}

/** The order of the characters' codes: for stored dates and identifiers, never for names. */
export function compareCodeUnits(a: string, b: string): number {
  return Number(a > b) - Number(a < b);
}

/** English takes over the Unicode root collation unchanged. */
const rootCollator = new Intl.Collator('en');

/**
 * For texts that end up in stored keys (":" comes before the digits here). The device's own language must not
 * decide, or two devices make two keys of the same thing.
 */
export function compareInRootCollation(a: string, b: string): number {
  return rootCollator.compare(a, b);
}
