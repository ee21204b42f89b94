/*
 * Decrypts a password-protected backup piece by piece, without holding the whole file in memory.
 * Two byte sources are stacked: one turns ranges of base64 text into encrypted bytes, the other
 * decrypts ranges of those. The first bytes are compared and the whole tag is checked before the
 * caller's `open` gets the decrypted source.
 */
import { decodeBase64 } from '@/lib/base64-bytes.ts';
import type { ByteRange, ByteSource } from '@/lib/json-reader.ts';
import { AesGcmPieces, TAG_LENGTH } from '@/platform/aes-gcm-pieces.ts';
import { base64ToBytes } from '@/platform/web-crypto.ts';
import { type BackupProtection, refusalOfProtection } from '../model/backup-file.ts';
import { ENCRYPTED_PIECE } from './encrypted-text.ts';

const NOT_UNLOCKED = 'Não foi possível desbloquear o backup. Verifique a senha informada.';
const BEGINNING = '{"stores":';
/** The least that is both whole blocks of the cipher and whole groups of base64. */
const GROUP = 48;

/** Opens the encrypted part of a backup; `open` reads it in pieces, decrypted as it goes. */
export async function unlockPayload<Payload>(
  file: ByteSource,
  place: ByteRange,
  protection: BackupProtection,
  passphrase: string,
  open: (payload: ByteSource) => Promise<Payload>,
): Promise<Payload> {
  // These two checks stand outside the `try`, so their own messages reach the user instead of the
  // general one.
  if (passphrase.trim() === '') throw new Error('Informe a senha do backup criptografado.');
  const refusal = refusalOfProtection(protection);
  if (refusal) throw new Error(refusal);
  try {
    const { saltBase64, ivBase64, iterations } = protection;
    const [salt, iv] = [base64ToBytes(saltBase64), base64ToBytes(ivBase64)];
    const cipher = await AesGcmPieces.open(passphrase.trim(), salt, iterations, iv);
    const encrypted = await bytesBehindBase64(file, place);
    const payload = decrypted(encrypted, cipher);
    // A wrong password shows here, before gigabytes are read.
    const beginning = new TextDecoder().decode(await payload.read(0, BEGINNING.length));
    if (beginning !== BEGINNING) throw new Error(NOT_UNLOCKED);
    await checkTag(encrypted, cipher);
    // The `await` keeps a rejection of `open` inside this `try`; without it the `catch` below
    // would never see it.
    return await open(payload);
  } catch (error) {
    // A message containing "corrompido" passes unchanged. Any other failure, one from `open`
    // included, becomes the general message and keeps the first error as its cause.
    if (error instanceof Error && /corrompido/i.test(error.message)) throw error;
    throw new Error(NOT_UNLOCKED, { cause: error });
  }
}

/** Nothing decrypted may be used before: whoever changed the file could have put anything into it. */
async function checkTag(encrypted: ByteSource, cipher: AesGcmPieces): Promise<void> {
  const tag = await cipher.startTag();
  // The tag is the last `TAG_LENGTH` bytes, so it is left out of the sum and read separately for
  // the comparison.
  const end = encrypted.size - TAG_LENGTH;
  for (let start = 0; start < end; start += ENCRYPTED_PIECE) {
    tag.add(await encrypted.read(start, Math.min(start + ENCRYPTED_PIECE, end)));
  }
  const [expected, found] = [tag.finish(), await encrypted.read(end, encrypted.size)];
  if (expected.some((byte, index) => byte !== found[index])) throw new Error(NOT_UNLOCKED);
}

function decrypted(encrypted: ByteSource, cipher: AesGcmPieces): ByteSource {
  return {
    size: encrypted.size - TAG_LENGTH,
    async read(start, end) {
      // Decryption has to begin on a group boundary: a read from 100 starts at 96, and the first 4
      // bytes are cut off afterwards.
      const from = start - (start % GROUP);
      const piece = await cipher.apply(await encrypted.read(from, end), from);
      return piece.subarray(start - from);
    },
  };
}

async function bytesBehindBase64(file: ByteSource, { start: textStart, end: textEnd }: ByteRange) {
  const padding = (await file.read(textEnd - 2, textEnd)).filter((code) => code === '='.charCodeAt(0)).length;
  // Four characters carry three bytes, less one for each "=" at the end: 8 characters with one "="
  // are 5 bytes.
  const size = ((textEnd - textStart) / 4) * 3 - padding;
  return {
    size,
    async read(start: number, end: number) {
      // Widens the range to whole groups of four characters: bytes 4 to 8 need characters 4 to 12,
      // which decode to bytes 3 to 8, and the first is dropped.
      const from = start - (start % 3);
      const text = await file.read(textStart + (from / 3) * 4, textStart + Math.ceil(end / 3) * 4);
      return decodeBase64(text).subarray(start - from, end - from);
    },
  };
}
