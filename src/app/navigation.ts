import { useCallback } from 'react';
import { canRoute } from '@/identity/model/permission-checks.ts';
import { runAfterTwoFrames } from '@/ui/index.ts';
import { useAppStateOperations, useCurrentUser } from './app-state.tsx';
import { pushModuleRoute } from './module-urls.ts';
import type { RouteKey } from './modules.ts';
import { showRefusal } from './outcomes.ts';

export type Navigate = (route: RouteKey, options?: { href?: string }) => void;

/** Opens a module; `href` opens it with query parameters. */
export function useModuleNavigation(): Navigate {
  const { setActiveModule } = useAppStateOperations();
  const { user } = useCurrentUser();
  return useCallback(
    (route, options) => {
      // The shell would show the dashboard instead: pressed there, the button would seem to do nothing.
      if (user && !canRoute(user, route)) return showRefusal('Seu perfil não tem acesso a este módulo.');
      if (options?.href) window.history.pushState(window.history.state, '', options.href);
      else pushModuleRoute(route, window.history, window.location);
      resetScrollPosition();
      // Pushing an entry raises no event, so the state has to be told.
      setActiveModule(route);
    },
    [setActiveModule, user],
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
