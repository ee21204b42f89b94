export function randomId(): string {
  return crypto.randomUUID();
}

/** `client_5f0c…`: the prefix names the kind of record; nothing parses an identifier. */
export function createId(prefix: string): string {
  return `${prefix}_${randomId()}`;
}
