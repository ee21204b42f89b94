import { refuseErrors } from '@/lib/refusal.ts';
import { asPlainObject, isPlainObject, type PlainObject } from '@/lib/values.ts';

/** What counts one by one when two versions of a record meet; every other field is a part of its own. */
export interface RecordParts {
  /** Lists and tables of which each entry is a part: an encounter's attachments, its notes. */
  readonly entries: readonly string[];
  /** Fields that only make sense together. */
  readonly together: readonly (readonly string[])[];
  /** What people write in words: nobody's gives way to somebody else's unread. */
  readonly texts: readonly string[];
}

export const WHOLE_FIELDS: RecordParts = { entries: [], together: [], texts: [] };

interface Versioned {
  readonly fieldHlc?: Readonly<Record<string, string>> | undefined;
}

/**
 * Each part from the version that knows the other's and changed it, else from the one in which it was changed last;
 * on a tie, and without stamps, from `other`.
 */
export function mergeVersions<Entity extends Versioned>(
  own: Entity,
  other: Entity,
  parts: RecordParts,
): Entity {
  const [ownStamps, otherStamps] = [own.fieldHlc ?? {}, other.fieldHlc ?? {}];
  const isNewerHere = (names: readonly string[]) => {
    const [stamp, otherStamp] = [latest(ownStamps, names), latest(otherStamps, names)];
    if (stamp === otherStamp || hasSeen(otherStamps, stamp)) return false;
    return stamp > otherStamp || hasSeen(ownStamps, otherStamp);
  };
  const merged = combine(asPlainObject(own), asPlainObject(other), parts, isNewerHere);
  const names = new Set([...Object.keys(ownStamps), ...Object.keys(otherStamps)]);
  const fieldHlc = Object.fromEntries(
    [...names].map((name) => [
      name,
      (isNewerHere([name]) ? ownStamps : otherStamps)[name] ?? ownStamps[name] ?? '',
    ]),
  );
  return { ...merged, fieldHlc } as unknown as Entity;
}

/** The same text, changed on both sides by people who had not seen the other's. */
export function listCrossedTexts(own: Versioned, other: Versioned, parts: RecordParts): string[] {
  const [ownStamps, otherStamps] = [own.fieldHlc ?? {}, other.fieldHlc ?? {}];
  return listChangedParts(own, other, parts).filter(
    (name) =>
      isText(name, parts) && !hasSeen(ownStamps, otherStamps[name]) && !hasSeen(otherStamps, ownStamps[name]),
  );
}

function isText(name: string, { texts, entries }: RecordParts): boolean {
  return texts.includes(name.split('.')[0] ?? '') && !entries.includes(name);
}

function readPart(record: object, name: string): unknown {
  return name.split('.').reduce<unknown>((value, key) => asPlainObject(value)[key], record);
}

/** Under its device the latest stamp is kept too: so a version tells whose changes it knows. */
function hasSeen(stamps: Readonly<Record<string, string>>, stamp = ''): boolean {
  return (stamps[deviceOf(stamp)] ?? '') >= stamp;
}

export function deviceOf(stamp: string): string {
  return `:${stamp.split(':').slice(2).join(':')}`;
}

/**
 * Lays over the stored record what the user changed since the form was opened. Refuses to replace a text that came
 * meanwhile: the user has to read it first.
 */
export function layChangesOver<Entity extends object>(
  stored: Entity,
  { opened, typed }: { opened: Entity; typed: Entity },
  parts: RecordParts,
): Entity {
  const changed = new Set(listChangedParts(opened, typed, parts));
  const isTyped = (names: readonly string[]) => names.some((name) => changed.has(name));
  const laid = combine(asPlainObject(typed), asPlainObject(stored), parts, isTyped) as Entity;
  const replaced = listChangedParts(stored, laid, parts);
  const unread = listChangedParts(opened, stored, parts).filter(
    (name) => isText(name, parts) && replaced.includes(name),
  );
  refuseErrors(
    Object.fromEntries(unread.map((name) => [name, `Outra pessoa escreveu aqui: ${readPart(stored, name)}`])),
  );
  return laid;
}

/** "status", "clinicalRecord" and "clinicalRecord.anamnesis": what differs between two versions. */
export function listChangedParts(
  before: object,
  after: object,
  { entries }: Pick<RecordParts, 'entries'>,
): string[] {
  return listChanges(asPlainObject(before), asPlainObject(after)).flatMap((field) => {
    const [earlier, later] = [before, after].map((version) => asPlainObject(version)[field]);
    return entries.includes(field) ? listChangedEntries(field, earlier, later) : [field];
  });
}

/** Tables count key by key, all the way down; an entry of a list counts as a whole. */
function listChangedEntries(path: string, before: unknown, after: unknown): string[] {
  if (!isPlainObject(before ?? after) && !Array.isArray(before ?? after)) return [path];
  const [earlier, later] = [byId(before), byId(after)];
  const isList = Array.isArray(before ?? after);
  return [
    path,
    ...listChanges(earlier, later).flatMap((id) =>
      isList ? [`${path}.${id}`] : listChangedEntries(`${path}.${id}`, earlier[id], later[id]),
    ),
  ];
}

function listChanges(before: PlainObject, after: PlainObject): string[] {
  const fields = new Set([...Object.keys(before), ...Object.keys(after)]);
  return [...fields].filter((field) => JSON.stringify(before[field]) !== JSON.stringify(after[field]));
}

function combine(
  first: PlainObject,
  second: PlainObject,
  { entries, together }: RecordParts,
  takesFirst: (names: readonly string[]) => boolean,
): PlainObject {
  const fields = [...new Set([...Object.keys(second), ...Object.keys(first)])];
  return pick(fields, (field) => {
    if (entries.includes(field)) return combineEntries(field, first[field], second[field], takesFirst);
    const group = together.find((names) => names.includes(field)) ?? [field];
    return (takesFirst(group) ? first : second)[field];
  });
}

function combineEntries(
  field: string,
  first: unknown,
  second: unknown,
  takesFirst: (names: readonly string[]) => boolean,
): unknown {
  const [one, other] = [byId(first), byId(second)];
  // Those of `second` in its order: two devices that merge the same versions must end with the same list.
  const combined = pick([...new Set([...Object.keys(other), ...Object.keys(one)])], (id) => {
    const path = `${field}.${id}`;
    const isTable = !Array.isArray(first ?? second) && isPlainObject(one[id]) && isPlainObject(other[id]);
    if (isTable) return combineEntries(path, one[id], other[id], takesFirst);
    return (takesFirst([path]) ? one : other)[id];
  });
  return Array.isArray(first ?? second) ? Object.values(combined) : combined;
}

function pick(names: readonly string[], read: (name: string) => unknown): PlainObject {
  const values = names.map((name) => [name, read(name)] as const);
  return Object.fromEntries(values.filter(([, value]) => value !== undefined));
}

function byId(entries: unknown): PlainObject {
  if (!Array.isArray(entries)) return asPlainObject(entries);
  return Object.fromEntries(entries.filter(isPlainObject).map((entry) => [String(entry['id']), entry]));
}

function latest(stamps: Readonly<Record<string, string>>, names: readonly string[]): string {
  return latestStamp(names.map((name) => stamps[name] ?? ''));
}

/** Stamps are ordered as texts. */
export function latestStamp(stamps: readonly string[]): string {
  return stamps.toSorted().at(-1) ?? '';
}
