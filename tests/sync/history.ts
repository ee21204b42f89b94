import type { Edit, Version } from './installation/work.ts';

/** What the people of all clinics saved, and on top of what. */
export class History {
  readonly #edits = new Map<string, Edit[]>();
  /** Versions that somebody turned down when asked to choose, with all before them. */
  readonly #rejected = new Map<string, Version[]>();
  /** Texts of edits that a crash cut off: nobody was told whether they were saved, or on top of what. */
  readonly #interrupted = new Set<string>();

  /** A version that was saved without knowing of the new file may still name them. */
  readonly replacedFiles = new Set<string | undefined>();

  get records(): Iterable<string> {
    return this.#edits.keys();
  }

  remember(record: string, edit: Edit): void {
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
   * on top of.
   */
  findLost(record: string, final: Version): Edit[] {
    const edits = this.#editsOf(record);
    const line = lineOf(final, edits);
    if (line.some(({ text }) => this.wasInterrupted(text))) return [];
    const rejected = this.#rejected.get(record) ?? [];
    return edits.filter(({ after }, place) => {
      if (includes(line, after) || includes(rejected, after)) return false;
      const seen = lineOf(after, edits);
      const rivals = [...line, ...rejected].filter((version) => !includes(seen, version));
      const later = edits.slice(place).map((edit) => edit.after);
      return !rivals.some((rival) => rival.updatedAt >= after.updatedAt || includes(later, rival));
    });
  }

  /** Texts that were written on top of the final one, and yet gave way to it. */
  findUndone(record: string, final: string): string[] {
    const edits = this.#editsOf(record).filter(
      ({ after }) =>
        !this.offered.has(after.text) && after.text !== final && !this.wasInterrupted(after.text),
    );
    const isOnTop = (edit: Edit): boolean => {
      if (!edit.before) return false;
      if (edit.before.text === final) return true;
      const under = this.#editsOf(record).find(({ after }) => after.text === edit.before?.text);
      return under !== undefined && under !== edit && isOnTop(under);
    };
    return edits.filter(isOnTop).map(({ after }) => after.text);
  }

  readonly offered = new Set<string>();
  readonly problems: string[] = [];
  asked = 0;
  readonly needless: string[] = [];

  offer({ localRecord, remoteRecord, id }: any, device: string): void {
    this.asked += 1;
    const edits = [...this.#edits.values()].flat();
    for (const [read, steps] of [
      [
        (record: any) => record?.locationNote,
        edits.map(({ before, after }) => [before?.text ?? '', after.text]),
      ],
      [
        (record: any) => record?.clinicalRecord?.anamnesis,
        edits.flatMap(({ note }) => (note ? [[...note]] : [])),
      ],
    ] as [(record: any) => string, string[][]][]) {
      const [mine, other] = [read(localRecord), read(remoteRecord)];
      const comesFrom = (text: string, origin: string): boolean =>
        text !== '' &&
        steps.some(
          ([before, after]) =>
            after === text && before !== text && (before === origin || comesFrom(before ?? '', origin)),
        );
      if (mine !== other && (comesFrom(mine, other) || comesFrom(other, mine)))
        this.needless.push(`${device} ${id} ${mine} ${other}`);
    }
    const [own, theirs] = [localRecord, remoteRecord].map((record) => {
      const {
        locationNote,
        clinicalRecord,
        updatedAt: _u,
        fieldHlc: _f,
        attachments,
        ...rest
      } = record ?? {};
      this.offered.add(locationNote).add(clinicalRecord?.anamnesis);
      const files = attachments?.map((file: any) => file.id);
      return JSON.stringify(
        Object.entries({ ...rest, files })
          .filter(([, value]) => value !== undefined)
          .sort(([a], [b]) => (a < b ? -1 : 1)),
      );
    });
    if (own !== theirs)
      this.problems.push(`${device} ${id}: offered versions differ beside the texts:\n${own}\n${theirs}`);
  }

  /** Texts that neither stand, nor were replaced by somebody who had seen them, nor were offered to anybody. */
  findUnread(record: string, final: readonly [string, string]): string[] {
    const edits = this.#editsOf(record);
    const chains = [
      { now: final[0], steps: edits.map(({ before, after }) => [before?.text ?? '', after.text] as const) },
      { now: final[1], steps: edits.flatMap(({ note }) => (note ? [note] : [])) },
    ];
    return chains.flatMap(({ now, steps }, index) => {
      const seen = new Set([now, ...this.offered]);
      for (let size = 0; size !== seen.size; ) {
        size = seen.size;
        for (const [before, after] of steps) if (seen.has(after)) seen.add(before);
      }
      // What it was written on top of, nobody was told.
      if ([...seen].some((text) => this.wasInterrupted(text))) return [];
      return steps
        .map(([, after]) => after)
        .filter((text) => !seen.has(text) && !this.wasInterrupted(text))
        .map((text) => `${['location', 'anamnesis'][index]} ${text}`);
    });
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
