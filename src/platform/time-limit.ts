/**
 * The operation's result, or a failure with `message` when it takes longer than the limit. `onExpiry` is the
 * place to cancel the work; without it the work goes on and its late result is dropped.
 */
export async function withTimeout<T>(
  operation: Promise<T>,
  limitMs: number,
  message: string,
  onExpiry?: () => void,
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const expiry = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => {
      // First: an operation that fails as cancelled would hide that its time was up.
      reject(new Error(message));
      onExpiry?.();
    }, limitMs);
  });
  try {
    return await Promise.race([operation, expiry]);
  } finally {
    clearTimeout(timer);
  }
}
