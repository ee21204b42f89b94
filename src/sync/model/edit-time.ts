interface Version {
  readonly updatedAt: string;
}

/**
 * The time of an edit, which is never before that of the version that was edited. Of two versions the later one
 * stands: behind the clock of the device that wrote the first, the edit would be undone by the next sync.
 */
export function timeOfEdit(edited: Version | null | undefined, now = new Date().toISOString()): string {
  const editedAt = Date.parse(edited?.updatedAt ?? '');
  if (!edited || edited.updatedAt <= now || Number.isNaN(editedAt)) return now;
  // Its own milliseconds: two devices behind the same clock would otherwise give the same time.
  return new Date(editedAt + 1 + new Date(now).getMilliseconds()).toISOString();
}

/** For what nobody edits just now: dated anew, it would win over whatever was edited meanwhile. */
export function justAfter({ updatedAt }: Version): string {
  return new Date((Date.parse(updatedAt) || 0) + 1).toISOString();
}
