import type { PlainObject } from '@/lib/values.ts';
import type { SyncConflictRecord } from '@/sync/model/conflict.ts';
import type { Edit, Version, WrittenField } from './installation/work.ts';
import { listWithoutTexts, readTexts } from './visit-texts.ts';

/** What the people of all clinics saved, and on top of what. */
export class History {
  readonly #edits = new Map<string, Edit[]>();
  /** Versions that somebody turned down when asked to choose, with all before them. */
  readonly #rejected = new Map<string, Version[]>();
  /** Texts of edits that a crash cut off: nobody was told whether they were saved, or on top of what. */
  readonly #interrupted = new Set<string>();
  readonly #offered = new Set<string>();
  readonly #entries: { record: string; entry: string }[] = [];

  readonly problems: string[] = [];

  /** A version that was saved without knowing of the new file may still name them. */
  readonly replacedFiles = new Set<string | undefined>();

  get records(): Iterable<string> {
    return this.#edits.keys();
  }

  remember(record: string, edit: Edit): void {
    if (edit.entry !== undefined) {
      this.#entries.push({ record, entry: edit.entry });
      return;
    }
    this.#edits.set(record, [...this.#editsOf(record), edit]);
    this.replacedFiles.add(edit.replacedFile);
  }

  rememberInterruption(text: string): void {
    this.#interrupted.add(text);
  }

  wasInterrupted(text: string): boolean {
    return this.#interrupted.has(text);
  }

  reject(record: string, version: Version): void {
    const earlier = this.#rejected.get(record) ?? [];
    this.#rejected.set(record, [...earlier, ...lineOf(version, this.#editsOf(record))]);
  }

  /**
   * Saved edits that are gone without a reason. The last writer wins: an edit may give way to one that was made
   * without knowing it and was later, or seemed so by its device's clock. It never gives way to what it was made
   * on top of. Versions that are joined go by their stamps instead: of two that crossed either may stand.
   */
  findLost(record: string, final: Version, { isJoined = false } = {}): Edit[] {
    const edits = this.#editsOf(record);
    const line = lineOf(final, edits);
    if (line.some(({ text }) => this.wasInterrupted(text))) return [];
    const rejected = this.#rejected.get(record) ?? [];
    return edits.filter(({ after }, place) => {
      if (includes(line, after) || includes(rejected, after)) return false;
      const seen = lineOf(after, edits);
      const rivals = [...line, ...rejected].filter((version) => !includes(seen, version));
      const later = edits.slice(place).map((edit) => edit.after);
      return !rivals.some(
        (rival) => isJoined || rival.updatedAt >= after.updatedAt || includes(later, rival),
      );
    });
  }

  /** Both versions that somebody was asked to choose from. They differ in nothing but the texts that crossed. */
  offer({ id, localRecord, remoteRecord }: SyncConflictRecord): void {
    const versions = [localRecord, remoteRecord ?? {}];
    for (const text of versions.flatMap(readTexts)) this.#offered.add(text.text);
    const [own, theirs] = versions.map(listWithoutTexts);
    if (own !== theirs)
      this.problems.push(`${id}: offered versions differ beside the texts:\n${own}\n${theirs}`);
  }

  /** Texts that neither stand, nor were replaced by somebody who had read them, nor were offered to anybody. */
  findUnread(record: string, final: PlainObject): string[] {
    const written = this.#editsOf(record).flatMap(({ texts = [] }) => texts);
    return readTexts(final).flatMap(({ field, text }) => {
      const steps = written.filter((step) => step.field === field);
      const read = new Set([text, ...this.#offered]);
      for (let size = 0; size !== read.size; ) {
        size = read.size;
        for (const { before, after } of steps) if (read.has(after)) read.add(before);
      }
      // What it was written on top of, nobody was told.
      if ([...read].some((known) => this.wasInterrupted(known))) return [];
      const unread = steps.filter(({ after }) => !read.has(after) && !this.wasInterrupted(after));
      return unread.map(({ after }) => `${record}: ${after} gave way unread in ${field}`);
    });
  }

  /** Readings, doses and covers: nobody takes one out again. */
  get entries(): readonly { record: string; entry: string }[] {
    return this.#entries;
  }

  /** Fields in which somebody wrote, and now nothing stands. Nobody ever empties one. */
  findEmptied(record: string, final: readonly WrittenField[]): string[] {
    const written = this.#editsOf(record).flatMap(({ texts = [] }) => texts);
    const isWritten = (name: string) => written.some(({ field, after }) => field === name && after !== '');
    return final.filter(({ field, text }) => text === '' && isWritten(field)).map(({ field }) => field);
  }

  /** Files that somebody added and nobody took away. */
  findLostFiles(record: string, final: readonly string[]): string[] {
    const changes = this.#editsOf(record).flatMap(({ files }) => files ?? []);
    const removed = changes.flatMap(({ before, after }) => before.filter((file) => !after.includes(file)));
    const added = changes.flatMap(({ before, after }) => after.filter((file) => !before.includes(file)));
    return added.filter((file) => ![...removed, ...final].includes(file));
  }

  textsOf(record: string): string[] {
    return this.#editsOf(record)
      .map(({ after }) => after.text)
      .filter((text) => !this.wasInterrupted(text));
  }

  #editsOf(record: string): readonly Edit[] {
    return this.#edits.get(record) ?? [];
  }
}

/** The version and all before it that its writers had in front of them. */
function lineOf(version: Version, edits: readonly Edit[]): Version[] {
  const place = edits.findLastIndex(({ after }) => isSame(after, version));
  if (place >= 0) {
    const before = edits[place]?.before;
    return before ? [version, ...lineOf(before, edits.slice(0, place))] : [version];
  }
  // An upload gives the record a new time and leaves the text; the server dates accounts by its own clock.
  const sameText = edits.filter(({ after }) => after.text === version.text);
  const origin = sameText.findLast(({ after }) => after.updatedAt <= version.updatedAt) ?? sameText[0];
  return origin ? [version, ...lineOf(origin.after, edits)] : [version];
}

function includes(versions: readonly Version[], version: Version): boolean {
  return versions.some((other) => isSame(other, version));
}

function isSame(a: Version, b: Version): boolean {
  return a.text === b.text && a.updatedAt === b.updatedAt;
}
