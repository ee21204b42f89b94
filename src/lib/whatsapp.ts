import { isForeignPhone } from './input-masks.ts';
import { onlyDigits } from './tax-numbers.ts';

/** International digits of a Brazilian phone number, or null when it can't be one. */
export function normalizeWhatsAppNumber(phone: unknown): string | null {
  if (typeof phone !== 'string' || isForeignPhone(phone)) return null;
  const digits = onlyDigits(phone);
  if (/^55\d{10,11}$/.test(digits)) return digits;
  return /^\d{10,11}$/.test(digits) ? `55${digits}` : null;
}

export function buildWhatsAppLink(phone: unknown, message = ''): string | null {
  const number = normalizeWhatsAppNumber(phone);
  if (number === null) return null;
  const text = message.trim();
  return `https://wa.me/${number}${text === '' ? '' : `?text=${encodeURIComponent(text)}`}`;
}
