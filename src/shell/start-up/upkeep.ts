import type { LogContext } from '@/platform/log.ts';
import { bootstrapLogger, logFailure } from './bootstrap-log.ts';

/** Work on the clinic's data that each start does once, when nobody waits for it. */
interface UpkeepTask {
  /** Gives the figures to log, or nothing when there was nothing to do. */
  run: () => Promise<LogContext | undefined>;
  done: string;
  failed: string;
}

const UPKEEP_TASKS: readonly UpkeepTask[] = [];

/** One after the other; one that fails doesn't keep the next from its turn. */
export async function runUpkeep(): Promise<void> {
  for (const { run, done, failed } of UPKEEP_TASKS) {
    await logFailure(failed, async () => {
      const figures = await run();
      if (figures) bootstrapLogger.info(done, figures);
    });
  }
}
