import type { Edit, Version } from './edit.ts';

/** What the people of all clinics saved, and on top of what. */
export class History {
  readonly #edits = new Map<string, Edit[]>();
  /** Versions that somebody rejected when asked to choose. */
  readonly #rejected = new Set<string>();
  /** Texts of edits that a crash cut off: nobody was told whether they were saved. */
  readonly #interrupted = new Set<string>();

  remember(record: string, edit: Edit): void {
    this.#edits.set(record, [...this.#editsOf(record), edit]);
  }

  rememberInterruption(text: string): void {
    this.#interrupted.add(text);
  }

  reject(record: string, version: Version): void {
    for (const { version: rejected } of this.#lineOf(record, version)) this.#rejected.add(keyOf(rejected));
  }

  get records(): Iterable<string> {
    return this.#edits.keys();
  }

  /**
   * Saved edits that are neither part of the final version nor gave way to a later one. The last writer wins, so
   * an edit may be gone that crossed another one; but never one that was made on top of what now stands.
   */
  findLost(record: string, final: Version | null): Edit[] {
    const line = final ? this.#lineOf(record, final) : [];
    if (line.some(({ isKnown, version }) => !isKnown && this.#interrupted.has(version.text))) return [];
    const kept = new Set(line.map(({ version }) => keyOf(version)));
    return this.#editsOf(record).filter(({ after }) => {
      if (kept.has(keyOf(after)) || this.#rejected.has(keyOf(after))) return false;
      const seen = new Set(this.#lineOf(record, after).map(({ version }) => keyOf(version)));
      return !line.some(
        ({ version }) => !seen.has(keyOf(version)) && version.updatedAt >= after.updatedAt,
      );
    });
  }

  /** The version and all before it that its writers had in front of them. */
  #lineOf(record: string, last: Version): { version: Version; isKnown: boolean }[] {
    const edits = this.#editsOf(record);
    const line: { version: Version; isKnown: boolean }[] = [];
    let version: Version | null = last;
    while (version) {
      const { text } = version;
      const key = keyOf(version);
      const edit: Edit | undefined = edits.find(({ after }) => keyOf(after) === key);
      line.push({ version, isKnown: edit !== undefined });
      // An upload gives the record a new time and leaves the text.
      const origin = edits.findLast(({ after }) => after.text === text && keyOf(after) !== key);
      const isSeen = line.some((seen) => origin && keyOf(seen.version) === keyOf(origin.after));
      version = edit ? edit.before : origin && !isSeen ? origin.after : null;
    }
    return line;
  }

  #editsOf(record: string): readonly Edit[] {
    return this.#edits.get(record) ?? [];
  }
}

function keyOf({ text, updatedAt }: Version): string {
  return `${text} at ${updatedAt}`;
}
