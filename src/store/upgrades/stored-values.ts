import { normalizeNullableNumber } from '../normalisers.ts';

/** Beside these two, which convert what lies there, the steps need the reader that takes only real numbers. */
export { numberOr as storedNumberOr } from '@/lib/stored-values.ts';

/** Whatever is there as text; only a missing value gives way. */
export function textOr(value: unknown, fallback = ''): string {
  return value === undefined || value === null ? fallback : String(value);
}

/** "12,50" is 12.5: read as plain JavaScript it would leave NaN in the clinic's money. */
export function numberOr(value: unknown, fallback: number): number {
  return normalizeNullableNumber(value) ?? fallback;
}

export function listOr(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}
