/**
 * Text as searches and comparisons see it: "São José " is "sao jose", and a phone's "D’Ávila" the "d'avila" of a keyboard.
 * A pasted "Ana  Souza" looks like any other: with both blanks kept, "ana souza" meant Adriana Souza. So does one with
 * the marks without any width that come along from web pages and contacts.
 */
export function foldSearchText(text: string | null | undefined): string {
  return (text ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f\p{Cf}]/gu, '')
    .replace(/[‘’´`]/g, "'")
    .replace(/[^\S\n]+/g, ' ')
    .toLowerCase()
    .trim();
}

/** Tells which folded texts have every word that somebody typed: "ana machado" finds Ana Paula Alves Machado. */
export function findsWords(search: string): (foldedText: string) => boolean {
  const words = foldSearchText(search).split(/\s+/);
  return (foldedText) => words.every((word) => foldedText.includes(word));
}

type TextsOf<Entity> = (record: Entity) => readonly (string | null)[];

/**
 * How every list searches its records: `searchedBy((exam: Exam) => [exam.name, exam.code])` gives for "raio x" the test
 * that those pass which have both words, wherever they stand.
 */
export function searchedBy<Entity extends object>(textsOf: TextsOf<Entity>) {
  const textOf = foldOnce(textsOf);
  return (search: string): ((record: Entity) => boolean) => {
    if (search.trim() === '') return () => true;
    const isFound = findsWords(search);
    return (record) => isFound(textOf(record));
  };
}

/** Clients and suppliers may be called by two names. */
interface Named {
  readonly name: string;
  readonly tradeName?: string;
}

const namesOf = foldOnce(({ name, tradeName = '' }: Named) => [name, tradeName]);

/**
 * For a choice: "maria" and Enter mean Maria Souza, not the farm "Três Marias", and least of all the people of a town
 * that is called so.
 */
export function putNamedFirst<Entity extends Named>(found: readonly Entity[], search: string): Entity[] {
  const typed = foldSearchText(search);
  const isNamed = findsWords(search);
  const distanceOf = (record: Entity) => {
    const names = `\n${namesOf(record)}`;
    if (names.includes(`\n${typed}`)) return 0;
    // Within a word, "ana souza" would be Adriana Souza before Ana Paula Souza.
    const isBegun = (word: string) => names.includes(` ${word}`) || names.includes(`\n${word}`);
    if (typed.split(' ').every(isBegun)) return 1;
    return isNamed(names) ? 2 : 3;
  };
  return [0, 1, 2, 3].flatMap((distance) => found.filter((record) => distanceOf(record) === distance));
}

/** Folds what a record is found by only once: all records at each letter would hold up the typing. */
export function foldOnce<Entity extends object>(textsOf: TextsOf<Entity>): (record: Entity) => string {
  const folded = new WeakMap<Entity, string>();
  return (record) => {
    const known = folded.get(record);
    if (known !== undefined) return known;
    const text = foldSearchText(textsOf(record).join('\n'));
    folded.set(record, text);
    return text;
  };
}
