import { isPlainObject, type PlainObject } from '@/lib/values.ts';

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

/** The named fields as texts. A number stays readable: older data hold phones and codes as numbers. */
export function textFields<Field extends string>(
  stored: StoredFields<Field>,
  fields: readonly Field[],
): Record<Field, string> {
  return readFields(stored, fields, (value) => String(value ?? ''));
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

/** A stored list of records; what is no list, or no record in it, is left out. */
export function readRecords<Entry>(value: unknown, read: (entry: PlainObject) => Entry): Entry[] {
  return Array.isArray(value) ? value.filter(isPlainObject).map(read) : [];
}

/** Whether the value is one of the codes that a table of labels knows. */
export function isKeyOf<Labels extends object>(
  labels: Labels,
  value: unknown,
): value is keyof Labels & string {
  return typeof value === 'string' && Object.hasOwn(labels, value);
}
