interface Version {
  readonly updatedAt: string;
}

/**
 * The time of an edit, which is never before that of the version that was edited. Of two versions the later one
 * stands: behind the clock of the device that wrote the first, the edit would be undone by the next sync.
 */
export function timeOfEdit(edited: Version | null | undefined, now = new Date().toISOString()): string {
  const isBehind = edited && edited.updatedAt > now && !Number.isNaN(Date.parse(edited.updatedAt));
  return isBehind ? new Date(Date.parse(edited.updatedAt) + 1).toISOString() : now;
}
