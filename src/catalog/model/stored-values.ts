import { finiteNumberOr, isNonBlankText, isOneOf } from '@/lib/values.ts';
import { isFiniteNumber } from './quantity.ts';

/**
 * Readers for catalog records as they lie in storage or come from another device. Only a missing or
 * ill-typed value gives way to the fallback: an empty text is what somebody left empty, and stays.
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

export function schemaVersionOr(value: unknown, current: number): number {
  return finiteNumberOr(value ?? current, current);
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

function isKeyOf<T extends object>(labels: T, value: unknown): value is keyof T {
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
