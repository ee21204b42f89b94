const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const PADDING = '='.charCodeAt(0);
const INVALID = 64;

const CODES = Uint8Array.from(ALPHABET, (character) => character.charCodeAt(0));
const VALUES = new Uint8Array(256).fill(INVALID);
for (const [value, code] of CODES.entries()) VALUES[code] = value;

/*
 * Base64 as bytes of text. Through strings, files of gigabytes take many times as long and as much memory. Pieces
 * of a larger text begin at multiples of 3 bytes, or of 4 characters.
 */

export function encodeBase64(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const text = new Uint8Array(Math.ceil(bytes.length / 3) * 4);
  let place = 0;
  for (let index = 0; index < bytes.length; index += 3) {
    const three = (byteAt(bytes, index) << 16) | (byteAt(bytes, index + 1) << 8) | byteAt(bytes, index + 2);
    text[place++] = byteAt(CODES, three >> 18);
    text[place++] = byteAt(CODES, (three >> 12) & 63);
    text[place++] = byteAt(CODES, (three >> 6) & 63);
    text[place++] = byteAt(CODES, three & 63);
  }
  const missing = (3 - (bytes.length % 3)) % 3;
  text.fill(PADDING, text.length - missing);
  return text;
}

export function decodeBase64(text: Uint8Array): Uint8Array<ArrayBuffer> {
  const end = lengthWithoutPadding(text);
  const bytes = new Uint8Array(Math.floor((end * 3) / 4));
  let place = 0;
  let seen = 0;
  for (let index = 0; index < end; index += 4) {
    const [a, b] = [byteAt(VALUES, byteAt(text, index)), byteAt(VALUES, byteAt(text, index + 1))];
    const c = index + 2 < end ? byteAt(VALUES, byteAt(text, index + 2)) : 0;
    const d = index + 3 < end ? byteAt(VALUES, byteAt(text, index + 3)) : 0;
    seen |= a | b | c | d;
    // Past the end of the list nothing is written.
    bytes[place++] = (a << 2) | (b >> 4);
    bytes[place++] = (b << 4) | (c >> 2);
    bytes[place++] = (c << 6) | d;
  }
  if (seen >= INVALID || text.length % 4 !== 0) throw new Error('Base64 inválido.');
  return bytes;
}

function lengthWithoutPadding(text: Uint8Array): number {
  let end = text.length;
  while (end > text.length - 2 && text[end - 1] === PADDING) end -= 1;
  return end;
}

function byteAt(bytes: Uint8Array, index: number): number {
  return bytes[index] ?? 0;
}
