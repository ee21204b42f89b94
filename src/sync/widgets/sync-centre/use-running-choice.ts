import { useState } from 'react';
import { SETTLING_MS } from '@/app/settling.ts';
import type { ReviewAction } from './review-actions.ts';
import type { SyncReview } from './use-sync-review.ts';

/** Which of several choices is being carried out: meanwhile the others wait. */
export function useRunningChoice<Choice extends string>(perform: SyncReview['perform']) {
  const [running, setRunning] = useState<Choice | null>(null);
  async function choose(choice: Choice, action: ReviewAction) {
    setRunning(choice);
    await perform(action);
    // The next record has taken the place of this one: a second tap would decide about it unread.
    setTimeout(() => setRunning(null), SETTLING_MS);
  }
  return { running, choose };
}
