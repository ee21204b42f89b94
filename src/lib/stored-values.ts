import {
  asPlainObject,
  finiteNumberOr,
  isFiniteNumber,
  isNonBlankText,
  isOneOf,
  isPlainObject,
  type PlainObject,
} from './values.ts';

/**
 * Readers for records as they lie in storage or come from another device. Only a missing or
 * ill-typed value gives way to the fallback: an empty text is what somebody left empty, and stays.
 * A number stays readable as text: older data hold phones and codes as numbers.
 */
export function textOr(value: unknown, fallback = ''): string {
  if (typeof value === 'string') return value;
  return typeof value === 'number' ? String(value) : fallback;
}

export function textOrAbsent(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

export function nonBlankOrAbsent(value: unknown): string | undefined {
  return isNonBlankText(value) ? value : undefined;
}

export function numberOr(value: unknown, fallback: number): number {
  return isFiniteNumber(value) ? value : fallback;
}

/** Unlike `numberOr`, takes a number that was stored or sent as text: "12" is 12. */
export function convertedNumberOr(value: unknown, fallback: number): number {
  return finiteNumberOr(value ?? fallback, fallback);
}

/**
 * A code that only a newer version knows stays as it is: read as the fallback, this device would sync it back
 * as such, and a charge that was taken out of use would ask for money again.
 */
export function codeOr<Code extends string>(value: unknown, fallback: Code): Code {
  return isNonBlankText(value) ? (value as Code) : fallback;
}

export function oneOfOr<const T extends string>(options: readonly T[], value: unknown, fallback: T): T {
  return isOneOf(options, value) ? value : fallback;
}

export function oneOfOrAbsent<const T extends string>(options: readonly T[], value: unknown): T | undefined {
  return isOneOf(options, value) ? value : undefined;
}

/** For vocabularies that are a table of labels. */
export function keyOr<const T extends object>(labels: T, value: unknown, fallback: keyof T): keyof T {
  return isKeyOf(labels, value) ? value : fallback;
}

/** Undefined for what isn't JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Whether the value is one of the codes that a table of labels knows. */
export function isKeyOf<Labels extends object>(
  labels: Labels,
  value: unknown,
): value is keyof Labels & string {
  return typeof value === 'string' && Object.hasOwn(labels, value);
}

export function listOf<T>(value: unknown, read: (entry: unknown) => T): T[] {
  return Array.isArray(value) ? value.map(read) : [];
}

type PresentFields<Fields> = { [Name in keyof Fields]?: NonNullable<Fields[Name]> };

/** An optional field without a value is left out of the record, never stored as undefined. */
export function presentFields<Fields extends object>(fields: Fields): PresentFields<Fields> {
  const present: PresentFields<Fields> = {};
  for (const name in fields) {
    const value = fields[name];
    if (value !== undefined && value !== null) present[name] = value;
  }
  return present;
}

type StoredFields<Field extends string> = { readonly [Name in Field]?: unknown };

/** The named fields of a stored record, each through the same reader. */
export function readFields<Field extends string, Value>(
  stored: StoredFields<Field>,
  fields: readonly Field[],
  read: (value: unknown) => Value,
): Record<Field, Value> {
  const values = {} as Record<Field, Value>; // complete once every field has been through the loop
  for (const field of fields) values[field] = read(stored[field]);
  return values;
}

export function textFields<Field extends string>(
  stored: StoredFields<Field>,
  fields: readonly Field[],
): Record<Field, string> {
  return readFields(stored, fields, (value) => textOr(value));
}

/** Those of the named fields that hold a usable value; the others are left out. */
export function usableFields<Field extends string, Value>(
  stored: StoredFields<Field>,
  fields: readonly Field[],
  isUsable: (value: unknown) => value is Value,
): { [Name in Field]?: Value } {
  const values: { [Name in Field]?: Value } = {};
  for (const field of fields) {
    const value = stored[field];
    if (isUsable(value)) values[field] = value;
  }
  return values;
}

/**
 * The fields as the sample holds them, texts as texts and numbers as numbers. What can't be read so is left out; fields
 * that only a newer version knows stay.
 */
export function fieldsLike(sample: object, stored: PlainObject): PlainObject {
  const samples = asPlainObject(sample);
  const fields: PlainObject = {};
  for (const name in stored) {
    const value = like(samples[name], stored[name]);
    if (value !== null && value !== undefined) fields[name] = value;
  }
  return fields;
}

function like(sample: unknown, value: unknown): unknown {
  if (value === null || sample === null || sample === undefined) return value;
  if (typeof sample === 'string' && typeof value === 'number') return String(value);
  if (typeof sample === 'number') return finiteNumberOr(value, null);
  return typeof value === typeof sample && Array.isArray(value) === Array.isArray(sample) ? value : null;
}

/** A stored list of records; what is no list, or no record in it, is left out. */
export function readRecords<Entry>(value: unknown, read: (entry: PlainObject) => Entry): Entry[] {
  return Array.isArray(value) ? value.filter(isPlainObject).map(read) : [];
}
