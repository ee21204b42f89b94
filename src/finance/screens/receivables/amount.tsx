import { formatCurrencyBRL } from '@/lib/formats.ts';

/** In a table nothing is grey, and what is still owed stands out. */
export function Amount({ value, isOwed = false }: { value: number; isOwed?: boolean }) {
  const text = formatCurrencyBRL(value);
  if (value === 0) return <span className="muted">{text}</span>;
  return isOwed ? <b className="is-owed">{text}</b> : text;
}
