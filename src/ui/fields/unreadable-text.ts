import { type ReactNode, useEffect, useEffectEvent } from 'react';

/**
 * With each refusal a form forgets what can't be read, since the field may be gone by then. One that still shows such a
 * text has to say so again: of two wrong dates, mending the first would save the second as none.
 */
export function useRepeatedWarning(error: ReactNode, isUnreadable: boolean, warn: () => void): void {
  const warnAgain = useEffectEvent(warn);
  useEffect(() => {
    if (error && isUnreadable) warnAgain();
  }, [error, isUnreadable]);
}
