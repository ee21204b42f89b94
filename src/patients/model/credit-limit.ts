import { formatTwoDecimals } from '@/lib/formats.ts';
import { roundMoney } from '@/lib/money.ts';

/** How the field writes an amount that was typed to its end. Points only separate thousands here. */
export function normalizeCreditLimitInput(text: string): string {
  return formatTwoDecimals(roundMoney(parseCreditLimit(text)));
}

/** Reais; what is no amount counts as 0. */
export function parseCreditLimit(text: string): number {
  const withDecimalPoint = text.replaceAll('.', '').replace(',', '.');
  return Number(withDecimalPoint.replace(/[^\d.-]/g, '')) || 0;
}
