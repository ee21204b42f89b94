/**
 * Turns bytes into Base32 letters and back by way of a text of binary digits, cut by fives for
 * letters and by eights for bytes.
 */
const BASE32_ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';

/** Five bits a letter, without padding: the form in which authenticator applications take a secret. */
export function base32Encode(bytes: Uint8Array): string {
  // The byte 255 gives the groups 11111 and 111; the second is filled up to 11100, so the result
  // is "74".
  const bits = Array.from(bytes, (byte) => byte.toString(2).padStart(8, '0')).join('');
  const groups = bits.match(/.{1,5}/g) ?? [];
  return groups.map((group) => BASE32_ALPHABET.charAt(Number.parseInt(group.padEnd(5, '0'), 2))).join('');
}

export function base32Decode(text: string): Uint8Array<ArrayBuffer> {
  const letters = [...text.toUpperCase().replace(/[\s=]/g, '')].map((letter) =>
    BASE32_ALPHABET.indexOf(letter),
  );
  if (letters.includes(-1)) throw new Error('Segredo inválido (não é Base32).');
  const bits = letters.map((value) => value.toString(2).padStart(5, '0')).join('');
  // Digits short of a full byte are only filling and drop out: "74" has ten, of which eight make
  // 255.
  return Uint8Array.from(bits.match(/.{8}/g) ?? [], (byte) => Number.parseInt(byte, 2));
}
