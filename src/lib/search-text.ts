/** Text as searches and comparisons see it: "São José " is "sao jose". */
export function foldSearchText(text: string | null | undefined): string {
  return (text ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .trim();
}

/** For searches in which accents count: "São José " is "são josé". */
export function inLowerCase(text: string): string {
  return text.trim().toLocaleLowerCase('pt-BR');
}

/** Tells which folded texts have every word that somebody typed: "ana machado" finds Ana Paula Alves Machado. */
export function findsWords(search: string): (foldedText: string) => boolean {
  const words = foldSearchText(search).split(/\s+/);
  return (foldedText) => words.every((word) => foldedText.includes(word));
}

/** Folds what a record is found by only once: all records at each letter would hold up the typing. */
export function foldOnce<Entity extends object>(
  textsOf: (record: Entity) => readonly string[],
): (record: Entity) => string {
  const folded = new WeakMap<Entity, string>();
  return (record) => {
    const known = folded.get(record);
    if (known !== undefined) return known;
    const text = foldSearchText(textsOf(record).join('\n'));
    folded.set(record, text);
    return text;
  };
}
