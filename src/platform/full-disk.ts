interface Failure {
  readonly name?: unknown;
  readonly message?: unknown;
  /** Dexie wraps what the browser says. */
  readonly inner?: unknown;
  readonly cause?: unknown;
}

export const FULL_DISK_MESSAGE = 'O aparelho está sem espaço. Libere espaço e salve de novo.';

/** Chromium has a name only for its own limit. Of a device that others have filled it tells in these words. */
const NO_SPACE = /FILE_ERROR_NO_SPACE|Failed to write blobs \(IOError\)/;

/** Whether a write found no room on the device. */
export function isDiskFull(error: unknown): boolean {
  const { name, message, inner, cause }: Failure = Object(error);
  const isWithin = (wrapped: unknown) => wrapped !== undefined && wrapped !== error && isDiskFull(wrapped);
  const isFull = name === 'QuotaExceededError' || NO_SPACE.test(String(message));
  return isFull || isWithin(inner) || isWithin(cause);
}

/** Tells a lack of room in words for people; any other failure stays as it is. */
export function explainFullDisk(error: unknown): unknown {
  return isDiskFull(error) ? new Error(FULL_DISK_MESSAGE, { cause: error }) : error;
}
