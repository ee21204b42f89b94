import type { FiscalCertificate } from './fiscal.ts';

const DAY_MS = 86_400_000;
const WARNING_DAYS = 30;

/** "Expirado", "Expira em 10 dias" or "Válido" */
export function describeValidity(
  { validUntil }: Pick<FiscalCertificate, 'validUntil'>,
  now: number,
): { text: string; tone: 'success' | 'warning' | 'danger' } {
  // Without a date that can be read, nothing says that it is still valid.
  const leftMs = (Date.parse(validUntil) || 0) - now;
  if (leftMs < 0) return { text: 'Expirado', tone: 'danger' };
  if (leftMs > WARNING_DAYS * DAY_MS) return { text: 'Válido', tone: 'success' };
  return { text: `Expira em ${Math.floor(leftMs / DAY_MS)} dias`, tone: 'warning' };
}
