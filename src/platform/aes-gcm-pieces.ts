import { GHASH } from '@noble/ciphers/_polyval.js';
import { type Bytes, pbkdf2Sha256 } from './web-crypto.ts';

const BLOCK = 16;
export const TAG_LENGTH = 16;

/**
 * AES-GCM over content that is too large for memory: the browser's own takes the whole at once. Each piece
 * begins at a multiple of 16 bytes. Never use an `iv` twice with the same key.
 */
export class AesGcmPieces {
  private readonly key: CryptoKey;
  private readonly iv: Bytes;

  private constructor(key: CryptoKey, iv: Bytes) {
    this.key = key;
    this.iv = iv;
  }

  static async open(password: string, salt: Bytes, iterations: number, iv: Bytes): Promise<AesGcmPieces> {
    if (iv.length !== 12) throw new Error('AES-GCM: vetor de inicialização inválido.');
    const bits = await pbkdf2Sha256(password, salt, iterations);
    return new AesGcmPieces(await crypto.subtle.importKey('raw', bits, 'AES-CTR', false, ['encrypt']), iv);
  }

  /** Encrypts the piece at this place, or decrypts it: the two are the same. */
  apply(piece: Bytes, position: number): Promise<Bytes> {
    // The first counter belongs to the tag.
    return this.applyFrom(this.counterBlock(2 + position / BLOCK), piece);
  }

  /** Goes over the encrypted pieces in their order; the last one alone may end within a block. */
  async startTag(): Promise<GcmTag> {
    const hashKey = await this.applyFrom(new Uint8Array(BLOCK), new Uint8Array(BLOCK));
    const mask = await this.applyFrom(this.counterBlock(1), new Uint8Array(BLOCK));
    return new GcmTag(hashKey, mask);
  }

  private counterBlock(count: number): Bytes {
    const counter = new Uint8Array(BLOCK);
    counter.set(this.iv);
    new DataView(counter.buffer).setUint32(12, count);
    return counter;
  }

  private async applyFrom(counter: Bytes, content: Bytes): Promise<Bytes> {
    return new Uint8Array(
      await crypto.subtle.encrypt({ name: 'AES-CTR', counter, length: 32 }, this.key, content),
    );
  }
}

export class GcmTag {
  private readonly hash: GHASH;
  private readonly mask: Bytes;
  private length = 0;

  constructor(hashKey: Bytes, mask: Bytes) {
    // The length chooses the larger tables, which are worth it for files.
    this.hash = new GHASH(hashKey, Number.MAX_SAFE_INTEGER);
    this.mask = mask;
  }

  add(encrypted: Bytes): void {
    this.hash.update(encrypted);
    this.length += encrypted.length;
  }

  finish(): Bytes {
    const lengths = new Uint8Array(BLOCK);
    new DataView(lengths.buffer).setBigUint64(8, BigInt(this.length) * 8n);
    return this.hash
      .update(lengths)
      .digest()
      .map((byte, place) => byte ^ (this.mask[place] ?? 0));
  }
}
