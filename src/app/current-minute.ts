import { useEffect, useState } from 'react';

const MINUTE_MS = 60_000;

/**
 * The present as an ISO instant, renewed every minute and when the window comes back into view: what falls due
 * while nobody touches the screen must say so.
 */
export function useCurrentMinute(): string {
  const [now, setNow] = useState(() => new Date().toISOString());
  useEffect(() => {
    const renew = () => setNow(new Date().toISOString());
    const timer = setInterval(renew, MINUTE_MS);
    document.addEventListener('visibilitychange', renew);
    return () => {
      clearInterval(timer);
      document.removeEventListener('visibilitychange', renew);
    };
  }, []);
  return now;
}
