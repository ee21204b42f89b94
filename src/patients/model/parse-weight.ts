import { parseMoneyInput } from '@/lib/money-input.ts';

const IN_GRAMS = /^[^a-z]*\d\s*g(?:rs?|ramas?)?\b/i;

/** In kilograms, for doses go by them: a draught horse weighs "1.050", a cockatiel "92 g". */
export function parseWeight(typed: string, number = typed): number {
  const weight = parseMoneyInput(number);
  return IN_GRAMS.test(typed) ? weight / 1000 : weight;
}
