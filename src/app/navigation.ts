import { useCallback } from 'react';
import { runAfterTwoFrames } from '@/ui/index.ts';
import { useAppStateOperations } from './app-state.tsx';
import { pushModuleRoute } from './module-urls.ts';
import type { RouteKey } from './modules.ts';

export type Navigate = (route: RouteKey, options?: { href?: string }) => void;

/** Opens a module; `href` opens it with query parameters. */
export function useModuleNavigation(): Navigate {
  const { setActiveModule } = useAppStateOperations();
  return useCallback(
    (route, options) => {
      if (options?.href) window.history.pushState(window.history.state, '', options.href);
      else pushModuleRoute(route, window.history, window.location);
      resetScrollPosition();
      // Pushing an entry raises no event, so the state has to be told.
      setActiveModule(route);
    },
    [setActiveModule],
  );
}

export function resetScrollPosition(element?: Element | null): void {
  for (const scrolled of [element, document.documentElement, document.body]) {
    if (scrolled) scrolled.scrollTop = scrolled.scrollLeft = 0;
  }
  window.scrollTo({ top: 0, left: 0, behavior: 'instant' });
}

/** A record that is opened from far down a list begins at its top. */
export function scrollContentToTop(): void {
  resetScrollPosition(document.getElementById('erp-main-content'));
}

/** The same for a screen that has yet to show what was opened. */
export function scrollToTopNextFrame(): void {
  runAfterTwoFrames(scrollContentToTop);
}
