import { formatTwoDecimals } from '@/lib/formats.ts';
import { roundMoney } from '@/lib/money.ts';
import { parseFormNumber } from '@/lib/money-input.ts';

/** How the field writes an amount that was typed to its end. */
export function normalizeCreditLimitInput(text: string): string {
  return formatTwoDecimals(roundMoney(parseCreditLimit(text)));
}

/** Reais; what is no amount counts as 0. */
export function parseCreditLimit(text: string): number {
  return parseFormNumber(text, 0);
}
