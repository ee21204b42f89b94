import { hmacSha1, randomBytes } from '@/platform/web-crypto.ts';
import { base32Decode, base32Encode } from '../model/base32.ts';
import { constantTimeEqualUtf8 } from './passwords.ts';

export const TOTP_PERIOD_SECONDS = 30;
const TOTP_DIGITS = 6;
/** Clocks differ: the code before and the one after count too. */
const TOTP_WINDOW_STEPS = 1;
const TOTP_SECRET_BYTES = 20;

export type TotpVerification =
  { valid: true; step: number } | { valid: false; reason: 'invalid_format' | 'replayed' | 'mismatch' };

export function generateTotpSecret(): string {
  return base32Encode(randomBytes(TOTP_SECRET_BYTES));
}

export function totpTimeStep(milliseconds: number): number {
  return Math.floor(milliseconds / 1000 / TOTP_PERIOD_SECONDS);
}

/** The code that an authenticator application shows during the time step (RFC 6238 over RFC 4226). */
export async function computeTotp(secret: string, step: number): Promise<string> {
  const counter = new DataView(new ArrayBuffer(8));
  counter.setBigUint64(0, BigInt(step));
  const mac = new DataView((await hmacSha1(base32Decode(secret), counter)).buffer);
  const offset = mac.getUint8(mac.byteLength - 1) & 0x0f;
  const number = mac.getUint32(offset) & 0x7fffffff;
  return String(number % 10 ** TOTP_DIGITS).padStart(TOTP_DIGITS, '0');
}

/** A code works once: neither it nor an older one is accepted after `lastUsedStep`. */
export async function verifyTotpCode(
  secret: string,
  typed: string,
  { now = Date.now(), lastUsedStep = null }: { now?: number; lastUsedStep?: number | null | undefined } = {},
): Promise<TotpVerification> {
  const digits = typed.replace(/\D/g, '');
  if (digits.length !== TOTP_DIGITS) return { valid: false, reason: 'invalid_format' };
  const current = totpTimeStep(now);
  for (let step = current - TOTP_WINDOW_STEPS; step <= current + TOTP_WINDOW_STEPS; step += 1) {
    if (!constantTimeEqualUtf8(await computeTotp(secret, step), digits)) continue;
    if (lastUsedStep !== null && step <= lastUsedStep) return { valid: false, reason: 'replayed' };
    return { valid: true, step };
  }
  return { valid: false, reason: 'mismatch' };
}
