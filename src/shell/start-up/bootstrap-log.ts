import { failureText } from '@/lib/failures.ts';
import { logger } from '@/platform/log.ts';

export const bootstrapLogger = logger.module('bootstrap');

/** For work that the start can do without. */
export async function logFailure(message: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    bootstrapLogger.warn(message, { error: failureText(error) });
  }
}
