import { createHash } from 'node:crypto';

/**
 * The database belongs to the address: at another port the clinic would be empty. Each clone has its own, so
 * that two can run at once.
 */
export const APPLICATION_PORT = 10_000 + 4 * (hashText(process.cwd()) % 5_000);
export const APPLICATION = `http://localhost:${APPLICATION_PORT}`;

/** The browser tests have servers of their own: the pictures and measures keep their clinic beside them. */
export const TESTED_PORT = APPLICATION_PORT + 2;
export const DEVELOPMENT_PORT = APPLICATION_PORT + 3;
/** Hands out single modules and pages that the built application doesn't contain. */
export const DEVELOPMENT_ORIGIN = `http://localhost:${DEVELOPMENT_PORT}`;

function hashText(text: string): number {
  return createHash('sha256').update(text).digest().readUInt32BE();
}
