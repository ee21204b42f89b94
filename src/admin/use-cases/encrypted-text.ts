/*
 * Gathers the written text in one buffer, encrypts the buffer whenever it is full and appends the
 * result to the file. Buffer, fill level and position are shared, so each `write` must be awaited
 * before the next, and `finish` comes once, at the end.
 */
import { encodeBase64 } from '@/lib/base64-bytes.ts';
import type { AesGcmPieces, GcmTag } from '@/platform/aes-gcm-pieces.ts';
import type { GrowingFile } from '@/platform/growing-file.ts';
import type { Bytes } from '@/platform/web-crypto.ts';

/** Whole blocks of the cipher, and whole groups of base64. */
export const ENCRYPTED_PIECE = 48 * 65_536;

/** Encrypts a text that only ever exists in pieces, and writes it as base64. */
export class EncryptedText {
  private readonly file: GrowingFile;
  private readonly cipher: AesGcmPieces;
  private readonly tag: GcmTag;
  private readonly piece = new Uint8Array(ENCRYPTED_PIECE);
  private filled = 0;
  private position = 0;

  constructor(file: GrowingFile, cipher: AesGcmPieces, tag: GcmTag) {
    this.file = file;
    this.cipher = cipher;
    this.tag = tag;
  }

  async write(text: Uint8Array): Promise<void> {
    let taken = 0;
    while (taken < text.length) {
      const part = text.subarray(taken, taken + this.piece.length - this.filled);
      this.piece.set(part, this.filled);
      this.filled += part.length;
      taken += part.length;
      if (this.filled === this.piece.length) await this.file.append(encodeBase64(await this.encryptPiece()));
    }
  }

  /**
   * The tag is encoded together with the last bytes, since padding between the two would break the
   * base64. The last piece may be empty.
   */
  async finish(): Promise<void> {
    const last = await this.encryptPiece();
    const tag = this.tag.finish();
    const end = new Uint8Array(last.length + tag.length);
    end.set(last);
    end.set(tag, last.length);
    await this.file.append(encodeBase64(end));
  }

  /**
   * `position` counts the bytes encrypted so far and must advance before `filled` returns to zero.
   * The tag takes the encrypted bytes, in file order.
   */
  private async encryptPiece(): Promise<Bytes> {
    const encrypted = await this.cipher.apply(this.piece.subarray(0, this.filled), this.position);
    this.tag.add(encrypted);
    this.position += this.filled;
    this.filled = 0;
    return encrypted;
  }
}
