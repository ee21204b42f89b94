import { formatTwoDecimals } from './formats.ts';

/** Without it Excel takes the text for another encoding: "JoÃ£o". */
const BYTE_ORDER_MARK = '\uFEFF';
const SEPARATOR = ';';
const LINE_END = '\r\n';

const BEGINS_FORMULA = /^[=+\-@\t\r]/;
const IS_NUMBER = /^-?[\d.]+(,\d+)?$/;

/** A table for a Brazilian spreadsheet. */
export function buildCsv(lines: readonly (readonly string[])[]): string {
  const text = lines.map((cells) => cells.map(formatCsvCell).join(SEPARATOR) + LINE_END).join('');
  return BYTE_ORDER_MARK + text;
}

/** A client's name that begins like a formula must not run as one; a negative amount has to stay a number. */
export function formatCsvCell(value: string): string {
  const text = BEGINS_FORMULA.test(value) && !IS_NUMBER.test(value) ? `'${value}` : value;
  return /[;"\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** "1234,50" */
export function formatCsvAmount(amount: number): string {
  return formatTwoDecimals(Number.isFinite(amount) ? amount : 0);
}
