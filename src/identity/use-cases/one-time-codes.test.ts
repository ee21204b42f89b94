/*
 * Checks the code arithmetic against published reference values, then the verdicts on typed codes,
 * then the forms in which a secret reaches an authenticator. The verdict table makes its codes
 * with `computeTotp` and hands them back to `verifyTotpCode`, so it tests the window and the
 * replay rule, while the reference values vouch for the codes themselves.
 */
import { expect, it } from 'vitest';
import { buildOtpauthUri, groupSecretForDisplay } from '../model/authenticator.ts';
import { base32Decode, base32Encode } from '../model/base32.ts';
import { computeTotp, totpTimeStep, verifyTotpCode } from './one-time-codes.ts';

const SECRET = base32Encode(new TextEncoder().encode('12345678901234567890'));

// The reference values of RFC 6238 for SHA-1, cut to six digits.
it.each([
  [59, '287082'],
  [1_111_111_109, '081804'],
  [1_111_111_111, '050471'],
  [1_234_567_890, '005924'],
  [2_000_000_000, '279037'],
  [20_000_000_000, '353130'],
])('shows at second %i what an authenticator shows', async (seconds, code) => {
  // Second 59 falls in step 1 (59 / 30, rounded down). The code '081804' also needs the padding:
  // as a bare number it would lose its zero.
  expect(await computeTotp(SECRET, totpTimeStep(seconds * 1000))).toBe(code);
});

it.each([
  ['the code of now', 0, undefined, { valid: true, step: 100 }],
  ['a clock half a minute slow', -1, undefined, { valid: true, step: 99 }],
  ['a clock half a minute fast', 1, undefined, { valid: true, step: 101 }],
  ['a code from two steps ago', -2, undefined, { valid: false, reason: 'mismatch' }],
  ['a code that was used', 0, 100, { valid: false, reason: 'replayed' }],
  ['an older code than the one used last', -1, 100, { valid: false, reason: 'replayed' }],
])('judges %s', async (_, offset, lastUsedStep, verdict) => {
  // Steps 99 to 101 are tried, so offset -2 gives step 98, which no pass of the loop reaches.
  const code = await computeTotp(SECRET, 100 + offset);
  const typed = `${code.slice(0, 3)} ${code.slice(3)}`;
  // 3,000,000 ms are 3,000 seconds, or step 100. An undefined `lastUsedStep` falls back to null,
  // which switches the replay check off.
  expect(await verifyTotpCode(SECRET, typed, { now: 100 * 30_000, lastUsedStep })).toEqual(verdict);
});

it('asks nothing of the secret before six digits were typed', async () => {
  expect(await verifyTotpCode('not a secret!', '12345')).toEqual({ valid: false, reason: 'invalid_format' });
  // Six digits pass the length check, and only then does `computeTotp` decode the secret and fail.
  await expect(verifyTotpCode('not a secret!', '123456')).rejects.toThrow('Segredo inválido (não é Base32).');
});

it('writes secrets as authenticator applications read them', () => {
  // Sixteen letters of five bits make 80 bits, hence the first 10 of the secret's 20 bytes.
  expect(base32Decode('gezd gnbv gy3t qojq ====')).toEqual(base32Decode(SECRET).slice(0, 10));
  expect(groupSecretForDisplay('ABCDEFGHIJ')).toBe('ABCD EFGH IJ');
  expect(buildOtpauthUri({ secret: SECRET, login: 'ana souza@clinica.example', issuer: 'Ostrel' })).toBe(
    `otpauth://totp/Ostrel%3Aana%20souza%40clinica.example?secret=${SECRET}&issuer=Ostrel&algorithm=SHA1&digits=6&period=30`,
  );
});
