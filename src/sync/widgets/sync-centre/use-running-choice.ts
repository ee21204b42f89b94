import { useState } from 'react';
import type { ReviewAction } from './review-actions.ts';
import type { SyncReview } from './use-sync-review.ts';

/** Which of several choices is being carried out: meanwhile the others wait. */
export function useRunningChoice<Choice extends string>(perform: SyncReview['perform']) {
  const [running, setRunning] = useState<Choice | null>(null);
  async function choose(choice: Choice, action: ReviewAction) {
    setRunning(choice);
    await perform(action);
    setRunning(null);
  }
  return { running, choose };
}
