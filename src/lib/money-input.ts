import { formatTwoDecimals } from './formats.ts';
import { roundMoney } from './money.ts';
import { roundTo } from './values.ts';

/**
 * The amount in reais that a person typed. A single point before exactly three digits separates thousands
 * ("1.234"), unlike in `parseLocaleDecimal`, but no thousand begins with 0: "0.125" is an eighth. What is no
 * amount, or a negative one, counts as 0.
 */
export function parseMoneyInput(amount: unknown): number {
  // A stored 1.234 is one real and a bit, not the "1.234" that a person would type for a thousand.
  const reais = typeof amount === 'number' ? amount : Number(withDecimalPoint(String(amount ?? '')));
  return Number.isFinite(reais) && reais > 0 ? reais : 0;
}

const ONE_NUMBER = /^(R\$)?(\d{1,3}(\.\d{3})+(,\d*)?|\d{1,3}(,\d{3})+\.\d*|\d*[.,]?\d*)(?![OolI])[^\d.,-]*$/;

/** Between digits a blank only sets off thousands: "12 50" for 12,50 would be a hundred times as much. */
const SPLIT_NUMBER = /\d\s+(?!\d{3}(?!\d))\d/;

/**
 * Whether a text is one number, or still empty: "R$ 1.234,56", "3 mL". Of "1O0", with a letter, or "12,3,4" any reading
 * would be another number than was meant, and "10%" of an amount would take off R$ 10.
 */
export function isNumberText(typed: string, { mayBeNegative = false, isAmount = false } = {}): boolean {
  if (SPLIT_NUMBER.test(typed) || (isAmount && typed.includes('%'))) return false;
  const text = typed.replace(/\s/g, '').replace(mayBeNegative ? /^-/ : '', '');
  return text === '' || (/\d/.test(text) && ONE_NUMBER.test(text));
}

/** Only a number, typed over "1,1 mg/kg", is meant in that unit. Of "1 comprimido de 500 mg" nobody can tell. */
export function keepUnit(typed: string, before: string): string {
  const [, unit = ''] = /^[\d.,]+(\s*[^\d\s]\D*)$/.exec(before.trim()) ?? [];
  return /^\d[\d.,]*$/.test(typed.trim()) ? typed.trim() + unit : typed;
}

/** Says which of the texts, each under its name, is no number. */
export function findNoNumber(
  rows: readonly Readonly<Record<string, string>>[],
  kind: { isAmount?: boolean } = {},
): string | undefined {
  const wrong = rows
    .flatMap((texts) => Object.entries(texts))
    .find(([, typed]) => !isNumberText(typed, kind));
  if (!wrong) return undefined;
  return `${wrong[0]}: informe ${kind.isAmount && wrong[1].includes('%') ? 'o valor em reais' : 'só o número'}.`;
}

/** A number that may be below zero, as stock may. Without any digit the field keeps what it stands for. */
export function parseFormNumber(typed: string, kept: number): number {
  if (!/\d/.test(typed)) return kept;
  const size = parseMoneyInput(typed.replaceAll('-', ''));
  return size > 0 && /^\D*-/.test(typed) ? -size : size;
}

/** The text that a form shows for a number: "2,5", "-3". With a point, "1.125" would be read back as 1125. */
export function formatNumberInput(value: number): string {
  return Number.isFinite(value) ? String(roundTo(value, 6)).replace('.', ',') : '0';
}

/** The text that a form shows for an amount: "150", "12,50", never a thousands separator. */
export function formatMoneyInput(amount: number): string {
  if (!Number.isFinite(amount) || amount <= 0) return '0';
  if (Number.isInteger(amount)) return String(amount);
  return formatTwoDecimals(roundMoney(amount));
}

/** What a bill charges is kept to its last digit: "102,40", "0,083333". */
export function formatPriceInput(price: number): string {
  return price > 0 && price === roundMoney(price) ? formatMoneyInput(price) : formatNumberInput(price);
}

/** Costs of small units need more than cents: "41,50", "0,1234". */
export function formatCostInput(cost: number): string {
  const exact = roundTo(cost, 4);
  return exact === roundMoney(exact) ? formatMoneyInput(exact) : formatNumberInput(exact);
}

/** "1.234", and "1234.567.890", whose first group may be of any length. */
const POINTS_SEPARATE_THOUSANDS = /^-?([1-9]\d{0,2}\.\d{3}|\d*(\.\d{3}){2,})$/;

function withDecimalPoint(typed: string): string {
  const text = typed.replace(/[^\d.,-]/g, '');
  if (POINTS_SEPARATE_THOUSANDS.test(text)) return text.replaceAll('.', '');
  const decimalAt = Math.max(text.lastIndexOf('.'), text.lastIndexOf(','));
  if (decimalAt < 0) return text;
  return `${text.slice(0, decimalAt).replace(/[.,]/g, '')}.${text.slice(decimalAt + 1)}`;
}
