/*
 * Checks the second step: time-based codes as of RFC 6238, or else one-time recovery codes.
 * Nothing is stored here; the caller must save the state that acceptSecondFactor returns, or the
 * code could be used again.
 */
import { createHmac, pbkdf2Sync } from 'node:crypto';

export interface TwoStep {
  /** Base32, as the authenticator application reads it. */
  secret: string;
  enabledAt: string;
  /**
   * The latest step whose code was accepted. Only later ones count, so accepting step 11 also
   * rules out the code of step 10.
   */
  lastUsedStep: number | null;
  recoveryHashes: string[];
  recoverySalt: string;
}

const BASE32 = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';
const STEP_MS = 30_000;
const RECOVERY_ITERATIONS = 100_000;

/** The two-step state after the code was used, or null for a code that doesn't open anything. */
export function acceptSecondFactor(twoStep: TwoStep, typed: string, now: Date): TwoStep | null {
  const step = matchingStep(twoStep.secret, typed, now);
  if (step !== null && step > (twoStep.lastUsedStep ?? 0)) return { ...twoStep, lastUsedStep: step };
  const hash = recoveryHash(typed, twoStep.recoverySalt);
  // Without a salt no recovery code is accepted.
  if (!twoStep.recoverySalt || !twoStep.recoveryHashes.includes(hash)) return null;
  return { ...twoStep, recoveryHashes: twoStep.recoveryHashes.filter((other) => other !== hash) };
}

/** Clocks differ: the code before and the one after count too. */
export function matchingStep(secret: string, typed: string, now: Date): number | null {
  const digits = typed.replace(/\D/g, '');
  const current = Math.floor(now.getTime() / STEP_MS);
  return [current - 1, current, current + 1].find((step) => codeOf(secret, step) === digits) ?? null;
}

function codeOf(secret: string, step: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(step));
  const mac = createHmac('sha1', decodeBase32(secret)).update(counter).digest();
  // The last four bits pick a start from 0 to 15, so the four bytes read end within the 20 of the
  // MAC. The mask then drops the top bit.
  const offset = mac.readUInt8(mac.length - 1) & 0xf;
  const number = mac.readUInt32BE(offset) & 0x7fffffff;
  return String(number % 1_000_000).padStart(6, '0');
}

function decodeBase32(text: string): Buffer {
  const bits = [...text.toUpperCase()]
    .filter((letter) => BASE32.includes(letter))
    .map((letter) => BASE32.indexOf(letter).toString(2).padStart(5, '0'))
    .join('');
  // Bits that don't fill a byte are dropped: 32 letters give 160 bits, or 20 bytes.
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)));
}

function recoveryHash(typed: string, salt: string): string {
  const code = typed.toUpperCase().replace(/[^A-Z0-9]/g, '');
  return pbkdf2Sync(code, Buffer.from(salt, 'base64'), RECOVERY_ITERATIONS, 32, 'sha256').toString('base64');
}
