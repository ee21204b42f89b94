import { useCallback, useSyncExternalStore } from 'react';

/** Whether the window is as narrow as a phone's: a screen's actions then lie where the thumb is. */
export function useIsPhone(): boolean {
  return useMediaQuery('(max-width: 767px)');
}

/** Whether a worklist keeps its place beside the open record. */
export function useHasRoomForBoth(): boolean {
  return useMediaQuery('(min-width: 1440px)');
}

function useMediaQuery(query: string): boolean {
  const subscribe = useCallback(
    (onChange: () => void) => {
      const list = window.matchMedia(query);
      list.addEventListener('change', onChange);
      return () => list.removeEventListener('change', onChange);
    },
    [query],
  );
  return useSyncExternalStore(subscribe, () => window.matchMedia(query).matches);
}
