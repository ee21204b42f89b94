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
