import { createHmac } from 'node:crypto';

const STEP_SECONDS = 30;

/**
 * What an authenticator application shows for a key that was typed into it, written from the standard and not
 * from the code under test. `stepsAhead` is the code that follows, which a clock that is fast shows already.
 */
export function readAuthenticator(key: string, stepsAhead = 0): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(Math.floor(Date.now() / 1000 / STEP_SECONDS) + stepsAhead));
  const digest = createHmac('sha1', readKey(key)).update(counter).digest();
  const start = digest.readUInt8(19) & 15;
  return String((digest.readUInt32BE(start) & 0x7fffffff) % 1_000_000).padStart(6, '0');
}

function readKey(key: string): Buffer {
  const letters = key.replaceAll(' ', '');
  const bits = [...letters].map((letter) =>
    'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'.indexOf(letter).toString(2).padStart(5, '0'),
  );
  return Buffer.from((bits.join('').match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)));
}
