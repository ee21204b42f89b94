import { useEffect, useState } from 'react';

/** About as long as it takes to see that something has changed. */
export const SETTLING_MS = 700;

/**
 * For lists and rows of buttons that have just opened, or changed: something else lies under the finger, and for a moment
 * no tap reaches what bears this class. The second one on a patient would record a dose that nobody gave, and so would one
 * that was meant for the dose which a colleague has just ticked off; the second one on an order would add a task that
 * nobody ordered. `shown` differs with each change.
 */
export function useSettling(shown: string | object | undefined): string | undefined {
  const [settled, setSettled] = useState<typeof shown>();
  useEffect(() => {
    const timer = setTimeout(() => setSettled(shown), SETTLING_MS);
    return () => clearTimeout(timer);
  }, [shown]);
  return settled === shown ? undefined : 'is-settling';
}
