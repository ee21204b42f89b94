import { normalizeNullableNumber } from '../old-rows.ts';

export { numberOr, textOr } from '@/lib/stored-values.ts';

/** Unlike `numberOr`, reads amounts that early versions kept as typed: "12,50" is 12.5. */
export function localeNumberOr(value: unknown, fallback: number): number {
  return normalizeNullableNumber(value) ?? fallback;
}

export function listOr(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}
