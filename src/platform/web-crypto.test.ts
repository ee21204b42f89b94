/*
 * Checks the hashing and encoding helpers against fixed digests and against Node's own base64.
 */
import { expect, it } from 'vitest';
import { blobToDataUrl } from './images.ts';
import {
  base64ToBytes,
  bytesToBase64,
  bytesToHex,
  hmacSha1,
  pbkdf2Sha256,
  sha256Hex,
  utf8Bytes,
} from './web-crypto.ts';

it('agrees with the published reference values', async () => {
  expect(await sha256Hex('abc')).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad');
  expect(bytesToHex(await hmacSha1(utf8Bytes('Jefe'), utf8Bytes('what do ya want for nothing?')))).toBe(
    'effcdf6ae5eb2fa2d27416d5f184df9c259a7c79',
  );
  // 4096 is the iteration count; the 64 hex digits stand for a 32-byte key.
  expect(bytesToHex(await pbkdf2Sha256('password', utf8Bytes('salt'), 4096))).toBe(
    'c5e478d59288c841aa530db6845c4c8d962893a001ce4e11a4963873aa98134a',
  );
});

it('carries files of any size and content through base64', async () => {
  // Stepping by 7 modulo 256 reaches every byte value. The length is one more than a multiple of
  // three, so the base64 text must end in padding.
  const bytes = Uint8Array.from({ length: 300_001 }, (_, index) => (index * 7) % 256);
  const text = bytesToBase64(bytes);
  expect(text).toBe(Buffer.from(bytes).toString('base64'));
  expect(bytesToHex(base64ToBytes(text))).toBe(bytesToHex(bytes));
  expect(await blobToDataUrl(new Blob(['<svg/>'], { type: 'image/svg+xml' }))).toBe(
    'data:image/svg+xml;base64,PHN2Zy8+',
  );
});
