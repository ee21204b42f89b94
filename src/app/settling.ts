import { useState } from 'react';

/** About as long as it takes to see that something has changed. */
export const SETTLING_MS = 700;

/**
 * Once an act has changed a list or a row of buttons, something else lies under the finger: for a moment, a second tap
 * reaches nothing that bears this class. It would record the next dose, which nobody gave.
 */
export function useSettling() {
  const [isSettling, setIsSettling] = useState(false);
  return {
    settlingClass: isSettling ? 'is-settling' : undefined,
    settle() {
      setIsSettling(true);
      setTimeout(() => setIsSettling(false), SETTLING_MS);
    },
  };
}
