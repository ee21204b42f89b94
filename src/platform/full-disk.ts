interface Failure {
  readonly name?: unknown;
  /** Dexie wraps what the browser says. */
  readonly inner?: unknown;
}

/** Whether a write found no room on the device. */
export function isDiskFull(error: unknown): boolean {
  const { name, inner }: Failure = Object(error);
  return name === 'QuotaExceededError' || (inner !== undefined && inner !== error && isDiskFull(inner));
}
