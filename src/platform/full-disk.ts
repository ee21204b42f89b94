interface Failure {
  readonly name?: unknown;
  /** Dexie wraps what the browser says. */
  readonly inner?: unknown;
  readonly cause?: unknown;
}

export const FULL_DISK_MESSAGE = 'O aparelho está sem espaço. Libere espaço e salve de novo.';

/** Whether a write found no room on the device. */
export function isDiskFull(error: unknown): boolean {
  const { name, inner, cause }: Failure = Object(error);
  const isWithin = (wrapped: unknown) => wrapped !== undefined && wrapped !== error && isDiskFull(wrapped);
  return name === 'QuotaExceededError' || isWithin(inner) || isWithin(cause);
}
