/** A version of a record, known by what somebody wrote into it and when. */
export interface Version {
  text: string;
  updatedAt: string;
}

export interface WrittenField {
  field: string;
  text: string;
}

export interface WrittenText {
  field: string;
  before: string;
  after: string;
}

/** What somebody saved, and the version that they had before them. */
export interface Edit {
  id: string;
  before: Version | null;
  after: Version;
  /** The file that was removed or had to make room for another one; its content may be gone. */
  replacedFile?: string | undefined;
  /** What was written into each field in which nobody's words may vanish unread. */
  texts?: readonly WrittenText[];
  /** Words of an entry that stays in the record for good, whatever else is written there. */
  entry?: string;
  /** The files that the record then had. */
  files?: { before: readonly string[]; after: readonly string[] };
}

/** The work that people do on one kind of record. Null: the application refused, or there was nothing to do. */
export interface Work {
  listIds(): Promise<string[]>;
  /** `variety`, from 0 to 1, chooses among the ways in which such a record can change. */
  save(id: string | null, text: string, variety: number): Promise<Edit | null>;
  delete?(id: string): Promise<Edit | null>;
}

interface Noted {
  id: string;
  notes: string;
  updatedAt: string;
}

export function editOf(before: Noted | null | undefined, after: Noted): Edit {
  return { id: after.id, before: before ? versionOf(before) : null, after: versionOf(after) };
}

function versionOf({ notes, updatedAt }: Noted): Version {
  return { text: notes, updatedAt };
}
