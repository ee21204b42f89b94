import { useState } from 'react';
import { attempt, type Done, type FailureText } from './outcomes.ts';

/** For a dialog that stays open when it is refused: it says why until the next try. */
export function useKeptRefusal() {
  const [refusal, setRefusal] = useState('');
  return {
    refusal,
    /** Says so before anything is tried. */
    refuse: setRefusal,
    attempt<Result extends object>(
      operation: () => Promise<Result>,
      failed: FailureText,
    ): Promise<Done<Result> | null> {
      setRefusal('');
      return attempt(operation, failed, undefined, setRefusal);
    },
  };
}
