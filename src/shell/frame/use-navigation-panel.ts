import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { RouteKey } from '@/app/modules.ts';
import { resetScrollPosition } from '@/app/navigation.ts';
import {
  RAIL_PINNED_KEY,
  readBooleanPreference,
  SIDEBAR_COLLAPSED_KEY,
  writeBooleanPreference,
} from '../preferences/boolean-preference.ts';
import type { ViewportLayout } from './viewport.ts';

/** How far the list of modules is open. Choosing a module folds it, whatever form it has. */
export function useNavigationPanel(
  route: RouteKey,
  { navigationMode, supportsUserCollapse }: ViewportLayout,
  content: RefObject<HTMLElement | null>,
) {
  const [drawerOpen, setDrawerOpen] = useState(false);
  const [railPinned, setRailPinned] = useState(() => readBooleanPreference(RAIL_PINNED_KEY));
  const [sidebarCollapsed, setSidebarCollapsed] = useState(() =>
    readBooleanPreference(SIDEBAR_COLLAPSED_KEY),
  );
  // The first route was not chosen here, so it folds nothing.
  const lastRoute = useRef(route);

  function pinRail(pinned: boolean) {
    setRailPinned(pinned);
    writeBooleanPreference(RAIL_PINNED_KEY, pinned);
  }

  function collapseSidebar(collapsed: boolean) {
    setSidebarCollapsed(collapsed);
    writeBooleanPreference(SIDEBAR_COLLAPSED_KEY, collapsed);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another route or another layout counts
  useLayoutEffect(() => {
    setDrawerOpen(false);
    if (navigationMode !== 'rail') setRailPinned(false);
    if (lastRoute.current === route) return;
    lastRoute.current = route;
    if (navigationMode === 'rail') pinRail(false);
    if (supportsUserCollapse) collapseSidebar(true);
    resetScrollPosition(content.current);
    // Once more when the new module has its full height.
    requestAnimationFrame(() => resetScrollPosition(content.current));
  }, [route, navigationMode, supportsUserCollapse]);

  return {
    drawerOpen,
    closeDrawer: () => setDrawerOpen(false),
    railPinned,
    isCollapsed: navigationMode === 'rail' ? !railPinned : supportsUserCollapse && sidebarCollapsed,
    toggle() {
      if (navigationMode === 'drawer') setDrawerOpen(!drawerOpen);
      else if (navigationMode === 'rail') pinRail(!railPinned);
      else if (supportsUserCollapse) collapseSidebar(!sidebarCollapsed);
    },
  };
}
