import { onlyDigits } from './tax-numbers.ts';

/**
 * The fields of a record as they may really lie in storage or arrive from another device: known names,
 * unknown contents. Reading a name that the record does not have is a compile error.
 */
export type Stored<T> = { readonly [Field in keyof T]?: unknown };

export type PlainObject = Record<string, unknown>;

export const UPLOAD_STATUSES = ['pending', 'uploading', 'uploaded', 'failed', 'failed_permanent'] as const;
export type UploadStatus = (typeof UPLOAD_STATUSES)[number];

export function isPlainObject(value: unknown): value is PlainObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function asPlainObject(value: unknown): PlainObject {
  return isPlainObject(value) ? value : {};
}

export function storedFields<T>(value: unknown): Stored<T> {
  // An index signature satisfies any set of optional unknown fields; the compiler can't see it for a generic T.
  return asPlainObject(value) as Stored<T>;
}

export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

export function isNonBlankText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

/** Whether a text may become a link. */
export function isWebAddress(text: string): boolean {
  return /^https?:\/\//i.test(text.trim());
}

export function isOneOf<const T extends string>(options: readonly T[], value: unknown): value is T {
  return typeof value === 'string' && (options as readonly string[]).includes(value);
}

export function optionalString(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

export function pickFields<Entity, Field extends keyof Entity>(
  entity: Entity,
  fields: readonly Field[],
): Pick<Entity, Field> {
  const picked = {} as Pick<Entity, Field>; // complete once every field has been copied
  for (const field of fields) picked[field] = entity[field];
  return picked;
}

/** The first non-blank text, trimmed; numbers are passed over. */
export function firstNonBlankText(...values: readonly unknown[]): string {
  return values.find(isNonBlankText)?.trim() ?? '';
}

export function finiteNumberOr<F>(value: unknown, fallback: F): number | F {
  const number = typeof value === 'number' ? value : Number(value);
  return Number.isFinite(number) ? number : fallback;
}

export function readStringField(source: PlainObject, field: string, fallback = ''): string {
  const value = source[field];
  return isNonBlankText(value) ? value : fallback;
}

export function readNumberField(source: PlainObject, field: string, fallback = 0): number {
  const value = source[field];
  if (typeof value === 'number') return Number.isFinite(value) ? value : fallback;
  return isNonBlankText(value) ? finiteNumberOr(value, fallback) : fallback;
}

export function roundTo(value: number, decimals: number): number {
  const factor = 10 ** decimals;
  return Math.round(value * factor) / factor;
}

/**
 * Reads a number typed with either decimal separator: the last point or comma is the decimal one.
 * So "1.234" is 1.234 here; money fields read it as one thousand (see `parseMoneyInput`).
 */
export function parseLocaleDecimal(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value !== 'string') return null;
  const text = value.replace(/\s/g, '');
  if (!/^[+-]?[\d.,]+$/.test(text) || !/\d/.test(text)) return null;
  const decimalAt = Math.max(text.lastIndexOf('.'), text.lastIndexOf(','));
  const whole = decimalAt < 0 ? text : text.slice(0, decimalAt);
  const fraction = decimalAt < 0 ? '' : text.slice(decimalAt + 1);
  const number = Number(`${text.startsWith('-') ? '-' : ''}${onlyDigits(whole)}.${onlyDigits(fraction)}0`);
  return Number.isFinite(number) ? number : null;
}
