import { isEmail } from '@/lib/email.ts';
import { isValidCnpj, isValidCpf, onlyDigits } from '@/lib/tax-numbers.ts';
import type { CompanyProfile } from './company-profile.ts';

/** Each type's name is stored and printed as the form shows it. */
const PIX_KEYS: Record<string, (key: string) => boolean> = {
  CPF: isValidCpf,
  // Companies registered since 2026 may have letters in theirs.
  CNPJ: isValidCnpj,
  'E-mail': isEmail,
  Celular: (key) => /^(55)?\d\d9\d{8}$/.test(onlyDigits(key)),
  Aleatória: (key) => /^[\da-f]{32}$/i.test(key.replaceAll('-', '')),
};
export const PIX_KEY_TYPES = Object.keys(PIX_KEYS);

/** Every bill prints the key: a payer's bank refuses one that is none, or pays the stranger whose it is. */
export function findPixKeyError({
  pixKeyType,
  pixKey,
}: Pick<CompanyProfile, 'pixKeyType' | 'pixKey'>): string | null {
  const isOfType = PIX_KEYS[pixKeyType];
  const key = pixKey.trim();
  return !key || !isOfType || isOfType(key) ? null : `A chave Pix não é do tipo ${pixKeyType}.`;
}
