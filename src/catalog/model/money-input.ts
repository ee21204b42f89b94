/** "1.234" and "12.345.678": points that part the thousands, not the cents. */
const THOUSANDS_ONLY = /^-?(\d{1,3}\.\d{3}|\d*(\.\d{3}){2,})$/;

/**
 * Reads a price as people type it, so "1.234" is one thousand two hundred and thirty-four (it is 1.234 for
 * `parseLocaleDecimal`). A stored number is no text: read by the same rule, 1.234 reais would become 1234.
 * What is no amount, or is negative, is 0.
 */
export function parseMoneyInput(value: unknown): number {
  const amount = typeof value === 'number' ? value : Number(toPlainDecimal(String(value ?? '')));
  return Number.isFinite(amount) && amount > 0 ? amount : 0;
}

export function formatMoneyInput(amount: number): string {
  if (!Number.isFinite(amount) || amount < 0) return '0';
  return Number.isInteger(amount) ? String(amount) : amount.toFixed(2).replace('.', ',');
}

function toPlainDecimal(typed: string): string {
  const text = typed.replace(/[^\d.,-]/g, '');
  if (THOUSANDS_ONLY.test(text)) return text.replaceAll('.', '');
  const decimalAt = Math.max(text.lastIndexOf('.'), text.lastIndexOf(','));
  if (decimalAt < 0) return text;
  return `${text.slice(0, decimalAt).replace(/[.,]/g, '')}.${text.slice(decimalAt + 1)}`;
}
