export function randomId(): string {
  return crypto.randomUUID();
}

/** `client_5f0c…`: the prefix names the kind of record; nothing parses an identifier. */
export function createId(prefix: string): string {
  return `${prefix}_${randomId()}`;
}

/**
 * For lists whose entries had no id in early versions: all of them would count as one. Their places tell them apart, and
 * are the same on every device.
 */
export function withIds<Entry extends { id: string }>(entries: readonly Entry[], prefix: string): Entry[] {
  return entries.map((entry, place) => (entry.id ? entry : { ...entry, id: `${prefix}_${place + 1}` }));
}
