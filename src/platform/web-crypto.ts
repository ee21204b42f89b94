/**
 * Wraps the platform's Web Crypto for random bytes, digests, signatures and password hashes, and
 * converts between bytes and UTF-8, hex or base64 text. Texts and passwords pass through the UTF-8
 * conversion before they are hashed. Keys are imported anew for each call, can't be exported, and
 * allow one kind of use.
 */
export type Bytes = Uint8Array<ArrayBuffer>;

export function randomBytes(length: number): Bytes {
  return crypto.getRandomValues(new Uint8Array(length));
}

export async function sha256Hex(content: BufferSource | string): Promise<string> {
  const bytes = typeof content === 'string' ? utf8Bytes(content) : content;
  return bytesToHex(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)));
}

/**
 * The result is 20 bytes long, the size of a SHA-1 digest, whatever the length of the message.
 */
export async function hmacSha1(key: BufferSource, message: BufferSource): Promise<Bytes> {
  const hmacKey = await crypto.subtle.importKey('raw', key, { name: 'HMAC', hash: 'SHA-1' }, false, ['sign']);
  return new Uint8Array(await crypto.subtle.sign('HMAC', hmacKey, message));
}

/** 256 bits derived from a password, to be stored as its hash. */
export async function pbkdf2Sha256(password: string, salt: BufferSource, iterations: number): Promise<Bytes> {
  const passwordKey = await importPassword(password);
  return new Uint8Array(await crypto.subtle.deriveBits(pbkdf2(salt, iterations), passwordKey, 256));
}

export function utf8Bytes(text: string): Bytes {
  return new TextEncoder().encode(text);
}

/**
 * The padding keeps two digits per byte: 10 gives "0a", not "a".
 */
export function bytesToHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

const BASE64_PIECE = 32_768;

export function bytesToBase64(bytes: Uint8Array): string {
  let binary = '';
  // All bytes as arguments of one call overflow the stack from some hundred kilobytes on.
  for (let start = 0; start < bytes.length; start += BASE64_PIECE) {
    binary += String.fromCharCode(...bytes.subarray(start, start + BASE64_PIECE));
  }
  // Encoded once, after joining: 32,768 is no multiple of three, so pieces encoded singly would
  // leave padding inside the text.
  return btoa(binary);
}

/**
 * Throws where atob does, on text that is no base64.
 */
export function base64ToBytes(text: string): Bytes {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index += 1) bytes[index] = binary.charCodeAt(index);
  return bytes;
}

function importPassword(password: string): Promise<CryptoKey> {
  return crypto.subtle.importKey('raw', utf8Bytes(password), 'PBKDF2', false, ['deriveBits']);
}

function pbkdf2(salt: BufferSource, iterations: number): Pbkdf2Params {
  return { name: 'PBKDF2', hash: 'SHA-256', salt, iterations };
}
