/*
 * Checks that backup files written in pieces can be decrypted by standard means, and that the
 * reader tells usable files from others. The first test encrypts with the app's own classes and
 * decrypts with the browser's crypto interface, so both sides can't share the same mistake. The
 * others hand texts to `openBackupFile` and look at the contents or the reason for turning them
 * down.
 */
import { expect, it } from 'vitest';
import { AesGcmPieces } from '@/platform/aes-gcm-pieces.ts';
import { createGrowingFile } from '@/platform/growing-file.ts';
import { randomBytes, utf8Bytes } from '@/platform/web-crypto.ts';
import { EncryptedText } from './encrypted-text.ts';
import { openBackupFile } from './open-backup.ts';

it('encrypts in pieces what the browser decrypts as a whole', async () => {
  const [salt, iv] = [randomBytes(16), randomBytes(12)];
  // Password, salt, iterations and IV must be the same as in the decryption below, or it fails
  // whatever the pieces do. Ten iterations keep the test quick.
  const cipher = await AesGcmPieces.open('senha da clínica', salt, 10, iv);
  // Longer than one piece, and no whole number of blocks.
  const text = new Uint8Array(48 * 65_536 + 4_711).map((_, index) => index % 251);
  const file = await createGrowingFile('x');
  const encrypted = new EncryptedText(file, cipher, await cipher.startTag());
  // 99,999 bytes are 15 more than a multiple of AES's 16-byte block, so writes end in the middle
  // of blocks. The 3,150,439 bytes take 32 writes, the last of 50,470.
  for (let start = 0; start < text.length; start += 99_999) {
    await encrypted.write(text.subarray(start, start + 99_999));
  }
  // Must come before the file is finished and read: AES-GCM decryption needs the closing tag and
  // rejects without it.
  await encrypted.finish();

  const password = new TextEncoder().encode('senha da clínica');
  const material = await crypto.subtle.importKey('raw', password, 'PBKDF2', false, ['deriveKey']);
  const kdf = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: 10 };
  const key = await crypto.subtle.deriveKey(kdf, material, { name: 'AES-GCM', length: 256 }, false, [
    'decrypt',
  ]);
  // The file holds Base64 text, which is turned back into bytes before decrypting.
  const content = Buffer.from(await (await file.finish()).text(), 'base64');
  const decrypted = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, content);
  expect(Buffer.from(decrypted).equals(text)).toBe(true);
});

const META = {
  formatVersion: '1.2.0',
  appName: 'OstrelVidoda',
  databaseName: 'OstrelVidoda',
  databaseVersion: 15,
  totalRecords: 2,
};

it('reads an early file, which lies open, with its pictures', async () => {
  const picture = { contentBase64: btoa('foto'), key: 'photo', mimeType: 'image/png' };
  // 6.6 million characters, with quotes and a backslash that JSON escapes and an accented letter
  // that takes two bytes in UTF-8. A reader that cuts in the wrong place would damage one of them.
  const notes = 'Égua "Estrela" \\ 100 %'.repeat(300_000);
  // `meta` comes last, so the reader can't count on meeting it first. The null entry has to be
  // passed over: one file is expected, not two.
  const text = JSON.stringify({ blobEntries: [null, picture], stores: { clients: [{ notes }] }, meta: META });
  const opened = await openBackupFile(new Blob([text]));
  if (!('contents' in opened)) throw new Error('Not open');
  expect(opened.contents.stores).toEqual({ clients: [{ notes }] });
  expect(opened.contents.files).toMatchObject([{ key: 'photo', mimeType: 'image/png' }]);
  expect(await opened.contents.files[0]?.read()).toEqual(utf8Bytes('foto'));
});

// The first two aren't JSON. The others are, but lack the expected shape: an array, a payload
// without stores, and a database version given as text.
it.each([
  ['{"meta":', 'não é um JSON válido'],
  ['<html>', 'não é um JSON válido'],
  ['[1]', 'gerado por este sistema'],
  [JSON.stringify({ meta: META, payloadBase64: 'AAAA' }), 'gerado por este sistema'],
  [JSON.stringify({ meta: { ...META, databaseVersion: '15' }, stores: {} }), 'gerado por este sistema'],
])('takes %s for no backup', async (text, reason) => {
  // A bad file is answered with a reason and not with an exception, so the promise has to resolve
  // here.
  expect(await openBackupFile(new Blob([text]))).toMatchObject({
    valid: false,
    reason: expect.stringContaining(reason),
  });
});
