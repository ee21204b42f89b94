import { refuseErrors } from '@/lib/refusal.ts';
import { readRecords } from '@/lib/stored-values.ts';
import { asPlainObject, isPlainObject, type PlainObject, pickFields, roundTo } from '@/lib/values.ts';
import {
  addStamp,
  hasSeen,
  latestStamp,
  type PartStamps,
  type StampedVersion,
  stampJoinedPart,
} from './version-stamps.ts';

/** What counts one by one when two versions of a record meet; every other field is a part of its own. */
export interface RecordParts {
  /** Lists and tables of which each entry is a part: an encounter's attachments, its notes, its animals. */
  readonly entries: readonly string[];
  /** Those lists of which each field of an entry counts for itself. */
  readonly lines?: readonly string[];
  /** Numbers that contain what the entries of a list add to them: two people's additions both count. */
  readonly sums?: { readonly of: string; readonly fields: readonly string[] };
  /**
   * Fields that only make sense together: each stands with the first group that names it. With a tick beside it, a text
   * would give way unread to the tick.
   */
  readonly together: readonly (readonly string[])[];
  /** What people write in words: nobody's gives way to somebody else's unread. */
  readonly texts: readonly string[];
  /** Texts of which both stay, one below the other: nobody has to choose between them. */
  readonly joinedTexts?: readonly string[];
  /** Stamped from the first version on, where two devices may make a record under one id. */
  readonly everStamped?: readonly string[];
}

/** For records whose every field is one part. */
export const WHOLE_FIELDS: RecordParts = { entries: [], together: [], texts: [] };

/** What every change writes, and what follows from the others. */
const OF_EVERY_VERSION = ['updatedAt', 'fieldHlc', 'hlcUpdatedAt', 'syncStatus', 'normalizedSearch'];

type TakesFirst = (parts: readonly string[]) => boolean;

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
  const laid = combine(typed, stored, parts, (names) => names.some((name) => changed.has(name)));
  const replaced = listChangedParts(stored, laid, parts);
  const unread = listChangedParts(opened, stored, parts).filter((name) => replaced.includes(name));
  const errors = unread
    .filter((name) => isText(name, parts))
    .map((name) => [name, `Outra pessoa escreveu aqui: ${readPart(stored, name)}`]);
  refuseErrors(Object.fromEntries(errors));
  const joined = unread.filter((name) => parts.joinedTexts?.includes(name));
  return { ...laid, ...joinPartsOf(stored, typed, joined) };
}

/**
 * Each part from the version that has seen the other's, else from the one in which it was changed later; on a tie,
 * and without stamps, from the server's.
 */
export function mergeVersions<Entity extends StampedVersion>(
  own: Entity,
  servers: Entity,
  parts: RecordParts,
): Entity {
  const [ownStamps, serversStamps] = stampsOf(own, servers);
  const isOwn: TakesFirst = (names) => isOwnNewer(own, servers, names);
  const names = Object.keys({ ...ownStamps, ...serversStamps });
  const fieldHlc = names.map((name) => {
    const [first, second] = isOwn([name]) ? [ownStamps, serversStamps] : [serversStamps, ownStamps];
    return [name, first[name] ?? second[name]];
  });
  const merged = { ...combine(own, servers, parts, isOwn), fieldHlc: Object.fromEntries(fieldHlc) };
  return joinCrossedTexts(merged, [own, servers], parts);
}

function joinCrossedTexts<Entity extends StampedVersion>(
  merged: Entity,
  [own, servers]: readonly [Entity, Entity],
  { joinedTexts = [], ...parts }: RecordParts,
): Entity {
  const crossed = listCrossedTexts(own, servers, { ...parts, texts: joinedTexts });
  if (crossed.length === 0) return merged;
  return {
    ...merged,
    ...joinPartsOf(own, servers, crossed),
    fieldHlc: crossed.reduce(stampJoinedPart, merged.fieldHlc ?? {}),
  };
}

function joinPartsOf(one: object, other: object, names: readonly string[]): Record<string, string> {
  const textOf = (record: object, name: string) => String(readPart(record, name) ?? '');
  return Object.fromEntries(names.map((name) => [name, joinTexts(textOf(one, name), textOf(other, name))]));
}

/** Each line once, and in the same order on every device. */
export function joinTexts(one: string, other: string): string {
  const [shorter = '', longer = ''] = [one, other].sort((a, b) => a.length - b.length || (a < b ? -1 : 1));
  return [longer, ...shorter.split('\n').filter((line) => !longer.includes(line))].join('\n');
}

/** Whether these parts stand as this device has them, not as the server does. */
export function isOwnNewer(own: StampedVersion, servers: StampedVersion, parts: readonly string[]): boolean {
  const [ownStamps, serversStamps] = stampsOf(own, servers);
  const [stamp, serversStamp] = [latestOf(ownStamps, parts), latestOf(serversStamps, parts)];
  if (stamp === serversStamp) {
    // Earlier programs stamp as one what has parts by now: a foaling that was corrected with one would be undone.
    const wholes = parts.flatMap((name) => name.match(/.+(?=\.)/) ?? []);
    return wholes.length > 0 && isOwnNewer(own, servers, wholes);
  }
  if (hasSeen(serversStamps, stamp)) return false;
  return stamp > serversStamp || hasSeen(ownStamps, serversStamp);
}

/**
 * The merged version with these fields as one of the two has them, where more than the time has to decide. Their stamps
 * come along: the version that gave way would win the next tie.
 */
export function takeFrom<Entity extends StampedVersion>(
  version: Entity,
  merged: Entity,
  fields: readonly (keyof Entity & string)[],
): Entity {
  // A missing field says the same as an empty one: it stays as it is.
  const changed = fields.filter((name) => (merged[name] ?? null) !== (version[name] ?? null));
  if (changed.length === 0) return merged;
  return { ...merged, ...pickFields(version, changed), fieldHlc: takeStamps(version, merged, fields) };
}

/** The version with these parts, and what belongs to them, as the other one has them. */
export function takeParts<Entity extends StampedVersion>(
  other: Entity,
  version: Entity,
  names: readonly string[],
  parts: RecordParts,
): Entity {
  const taken = withWhatBelongs(names, parts);
  const laid = combine(other, version, parts, (group) => group.some((name) => taken.includes(name)));
  return { ...laid, fieldHlc: takeStamps(other, version, taken) };
}

/** The version gives way in these parts, and in what belongs to them. */
export function withoutStampsOf<Entity extends StampedVersion>(
  names: readonly string[],
  version: Entity,
  parts: RecordParts,
): Entity {
  return { ...version, fieldHlc: takeStamps({}, version, withWhatBelongs(names, parts)) };
}

function withWhatBelongs(names: readonly string[], { together }: RecordParts): string[] {
  const groups = together.filter((group) => group.some((name) => names.includes(name)));
  return [...names, ...groups.flat()];
}

function takeStamps(other: StampedVersion, version: StampedVersion, names: readonly string[]) {
  const isTaken = ([name]: readonly [string, string]) => names.includes(name);
  const kept = Object.entries(version.fieldHlc ?? {}).filter((stamp) => !isTaken(stamp));
  return Object.fromEntries([...kept, ...Object.entries(other.fieldHlc ?? {}).filter(isTaken)]);
}

/**
 * For lists from which nobody takes anything out. A device with an earlier program sends them as it last saw them, and
 * what others added since would vanish.
 */
export function keepEveryEntry<Entry extends { id: string }>(
  merged: readonly Entry[],
  ...versions: readonly (readonly Entry[])[]
): Entry[] {
  const kept = new Map(merged.map((entry) => [entry.id, entry]));
  for (const entry of versions.flat()) if (!kept.has(entry.id)) kept.set(entry.id, entry);
  return [...kept.values()];
}

/** The same text, changed on both sides by people who had not seen the other's. */
export function listCrossedTexts<Entity extends StampedVersion>(
  own: Entity,
  servers: Entity,
  parts: RecordParts,
): string[] {
  const [ownStamps, serversStamps] = stampsOf(own, servers);
  return listChangedParts(own, servers, parts).filter(
    (name) =>
      isText(name, parts) &&
      !hasSeen(ownStamps, serversStamps[name] ?? '') &&
      !hasSeen(serversStamps, ownStamps[name] ?? ''),
  );
}

/** The stamps of the record once it has been changed, with a new one for what was. */
export function stampParts(
  stored: StampedVersion | undefined,
  changed: StampedVersion,
  parts: RecordParts,
  stamp: string,
): Record<string, string> {
  if (stored) return addStamp(stored.fieldHlc ?? {}, stamp, listChangedParts(stored, changed, parts));
  // Most fields of a new record need none: it is the same everywhere, unless two devices made it under one id.
  const written = listChangedParts({}, changed, parts).filter(
    (name) =>
      parts.everStamped?.includes(name) ||
      ((name.includes('.') || isText(name, parts) || parts.joinedTexts?.includes(name)) &&
        readPart(changed, name) !== ''),
  );
  return addStamp({}, stamp, written);
}

/** "status", "clinicalRecord" and "clinicalRecord.anamnesis": what differs between two versions. */
export function listChangedParts(
  before: object,
  after: object,
  { entries, lines = [], sums }: Pick<RecordParts, 'entries' | 'lines' | 'sums'>,
): string[] {
  const [earlier, later] = [addEntries(before, sums, -1), addEntries(after, sums, -1)];
  return listChanges(earlier, later).flatMap((field) =>
    entries.includes(field)
      ? listChangedEntries(field, earlier[field], later[field], lines.includes(field))
      : [field],
  );
}

/** Tables count key by key, all the way down; an entry of a list counts as a whole, unless it is a line. */
function listChangedEntries(path: string, before: unknown, after: unknown, isOfLines = false): string[] {
  const known = before ?? after;
  if (!isPlainObject(known) && !Array.isArray(known)) return [path];
  const [earlier, later] = [byId(before), byId(after)];
  return [
    path,
    ...listChanges(earlier, later).flatMap((id) =>
      Array.isArray(known) && !isOfLines
        ? [`${path}.${id}`]
        : listChangedEntries(`${path}.${id}`, earlier[id], later[id]),
    ),
  ];
}

function listChanges(before: PlainObject, after: PlainObject): string[] {
  const fields = Object.keys({ ...before, ...after }).filter((field) => !OF_EVERY_VERSION.includes(field));
  return fields.filter((field) => textOf(before[field]) !== textOf(after[field]));
}

/** An empty field and a missing one say the same: a form that adds them would empty what others wrote there. */
function textOf(value: unknown): string {
  return JSON.stringify(value ?? '');
}

/** Every field comes from one of the two. */
function combine<Entity extends object>(
  first: Entity,
  second: Entity,
  { entries, lines, sums, together }: RecordParts,
  takesFirst: TakesFirst,
): Entity {
  const [one, other] = [addEntries(first, sums, -1), addEntries(second, sums, -1)];
  const combined = pick({ ...other, ...one }, (field) => {
    const isOfLines = lines?.includes(field);
    if (entries.includes(field))
      return combineEntries(field, one[field], other[field], { takesFirst, isOfLines });
    const group = together.find((names) => names.includes(field)) ?? [field];
    return (takesFirst(group) ? one : other)[field];
  });
  return addEntries(combined, sums, 1) as Entity;
}

/** Adds to its sums what the record lists for them, or takes it out of them. */
function addEntries(record: object, sums: RecordParts['sums'], sign: 1 | -1): PlainObject {
  const fields = asPlainObject(record);
  const entries = readRecords(sums && fields[sums.of], (entry) => entry);
  if (!sums || entries.length === 0) return fields;
  const totals = sums.fields.map((name) => {
    const added = entries.reduce((total, entry) => total + Number(entry[name]), 0);
    return [name, roundTo(Number(fields[name]) + sign * added, 4)] as const;
  });
  return { ...fields, ...Object.fromEntries(totals) };
}

function combineEntries(
  path: string,
  first: unknown,
  second: unknown,
  { takesFirst, isOfLines = false }: { takesFirst: TakesFirst; isOfLines?: boolean | undefined },
): unknown {
  // Of a table that only one of them has, no entry would be left: a mare without a birth would have an empty one.
  if (first === null || second === null) return takesFirst([path]) ? first : second;
  const [one, other] = [byId(first), byId(second)];
  const isList = Array.isArray(first ?? second);
  // Those of `second` in its order: two devices that merge the same versions must end with the same list.
  const combined = pick({ ...other, ...one }, (id) => {
    const entry = `${path}.${id}`;
    const isTable = (!isList || isOfLines) && isPlainObject(one[id]) && isPlainObject(other[id]);
    if (isTable) return combineEntries(entry, one[id], other[id], { takesFirst });
    return (takesFirst([entry]) ? one : other)[id];
  });
  return isList ? Object.values(combined) : combined;
}

function pick(fields: PlainObject, read: (name: string) => unknown): PlainObject {
  const values = Object.keys(fields).map((name) => [name, read(name)] as const);
  return Object.fromEntries(values.filter(([, value]) => value !== undefined));
}

function byId(entries: unknown): PlainObject {
  if (!Array.isArray(entries)) return asPlainObject(entries);
  return Object.fromEntries(
    entries.map((entry) => [String(isPlainObject(entry) ? entry['id'] : entry), entry]),
  );
}

export function isText(name: string, { texts, entries }: RecordParts): boolean {
  return texts.includes(name.split('.')[0] ?? '') && !entries.includes(name);
}

export function readPart(record: object, name: string): unknown {
  return name.split('.').reduce<unknown>((value, key) => byId(value)[key], record);
}

function stampsOf(own: StampedVersion, servers: StampedVersion): [PartStamps, PartStamps] {
  return [own.fieldHlc ?? {}, servers.fieldHlc ?? {}];
}

function latestOf(stamps: PartStamps, names: readonly string[]): string {
  return latestStamp(names.map((name) => stamps[name] ?? ''));
}
