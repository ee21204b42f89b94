import { createHash } from 'node:crypto';

/**
 * The database belongs to the address: at another port the clinic would be empty. Each clone has its own, so
 * that two can run at once.
 */
export const APPLICATION_PORT = 10_000 + 2 * (hashText(process.cwd()) % 10_000);
export const APPLICATION = `http://localhost:${APPLICATION_PORT}`;

function hashText(text: string): number {
  return createHash('sha256').update(text).digest().readUInt32BE();
}
