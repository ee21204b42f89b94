/*
 * Lays out the frame around the open module: the top bar, the list of modules, notices and the
 * status bar. The viewport's layout gives the navigation mode, and the panel hook turns that mode
 * and the route into what is open, pinned or collapsed. The refs to the sidebar and the content
 * are shared with the hooks and also serve to move the focus. The outcome is written to data
 * attributes on the frame.
 */
import { type ReactNode, useRef } from 'react';
import type { RouteKey } from '@/app/modules.ts';
import type { Navigate } from '@/app/navigation.ts';
import { isDataKeptInMemoryOnly } from '@/container/index.ts';
import { APP_VERSION, formatBuildLabel } from '@/platform/build-identity.ts';
import { InlineEmptyState, ToastStack } from '@/ui/index.ts';
import { AccountFoot } from '../top-bar/account.tsx';
import { TopBar } from '../top-bar/top-bar.tsx';
import { ClientUpdateBanner } from '../updates/client-update-banner.tsx';
import { AppUpdateDialog } from '../updates/update-dialog.tsx';
import { PrimaryNavigation } from './primary-navigation.tsx';
import { StatusBar } from './status-bar.tsx';
import { useNavigationPanel } from './use-navigation-panel.ts';
import { useOpenDrawer } from './use-open-drawer.ts';
import { useRailWheel } from './use-rail-wheel.ts';
import { useViewportLayout } from './viewport.ts';
import './frame.css';
import './navigation.css';

interface AppShellProps {
  route: RouteKey;
  onNavigate: Navigate;
  /** The open module. */
  children: ReactNode;
}

export function AppShell({ route, onNavigate, children }: AppShellProps) {
  const layout = useViewportLayout();
  const sidebar = useRef<HTMLElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const panel = useNavigationPanel(route, layout, content);
  const { navigationMode } = layout;
  const isOverlay = navigationMode === 'drawer';
  // A sidebar that the user may not collapse has nothing to toggle. The undefined toggle makes
  // PrimaryNavigation leave out its button.
  const hasOneForm = navigationMode === 'sidebar' && !layout.supportsUserCollapse;
  const toggle = hasOneForm ? undefined : panel.toggle;
  // A pinned rail does not count as narrow, so choosing a module there leaves the focus where it
  // is.
  const isNarrowRail = navigationMode === 'rail' && !panel.railPinned;
  useOpenDrawer(panel.drawerOpen, sidebar, panel.closeDrawer);
  useRailWheel(isNarrowRail, sidebar, content);

  // Only the list of modules gets this wrapper; the top bar calls onNavigate directly. The drawer
  // is closed here as well as in the panel hook, whose effect does not run when the chosen module
  // is already the open one, since the route stays the same.
  function navigate(chosen: RouteKey) {
    panel.closeDrawer();
    onNavigate(chosen);
    // While the keyboard's focus is in the rail, it stays open over the module.
    if (isNarrowRail && sidebar.current?.querySelector(':focus-visible')) content.current?.focus();
  }

  // In drawer mode exactly one side is inert: the sidebar while closed, the content while the
  // drawer is open, so the focus cannot enter the part that is out of use. The content's tabIndex
  // of -1 lets focus() reach it without making it a stop for the Tab key. The list gets either a
  // toggle or, with the drawer open, a way to close.
  return (
    <>
      {/* A link to "#erp-main-content" would be a change of module. */}
      <button type="button" className="erp-skip" onClick={() => content.current?.focus()}>
        Ir para o conteúdo principal
      </button>
      <div
        className="erp-frame"
        data-viewport={layout.viewport}
        data-density={layout.densityMode}
        data-navigation-mode={navigationMode}
        data-navigation-overlay={isOverlay}
        data-rail-pinned={panel.railPinned}
        data-sidebar-collapsed={panel.isCollapsed}
      >
        <TopBar
          route={route}
          mode={navigationMode}
          drawerOpen={panel.drawerOpen}
          onToggleNavigation={toggle}
          onNavigate={onNavigate}
        />
        <aside
          ref={sidebar}
          className="erp-sidebar"
          data-open={panel.drawerOpen}
          inert={isOverlay && !panel.drawerOpen}
        >
          <PrimaryNavigation
            route={route}
            mode={navigationMode}
            isCollapsed={panel.isCollapsed}
            onToggle={isOverlay ? undefined : toggle}
            onClose={panel.drawerOpen ? panel.closeDrawer : undefined}
            onNavigate={navigate}
          />
          <footer className="erp-sidebar__foot">
            {isOverlay && <AccountFoot />}
            <p className="erp-version" title={formatBuildLabel()}>
              v{APP_VERSION}
            </p>
          </footer>
        </aside>
        {panel.drawerOpen && (
          <button
            type="button"
            className="erp-drawer-backdrop"
            aria-label="Fechar navegação"
            onClick={panel.closeDrawer}
          />
        )}
        <div
          ref={content}
          id="erp-main-content"
          className={`erp-main erp-main--${route}`}
          tabIndex={-1}
          inert={panel.drawerOpen}
        >
          {isDataKeptInMemoryOnly() && (
            <InlineEmptyState tone="danger">
              Este navegador não guarda dados: tudo o que for registrado se perde ao fechar esta página.
            </InlineEmptyState>
          )}
          <ClientUpdateBanner />
          <StatusBar />
          {children}
        </div>
      </div>
      <AppUpdateDialog />
      <ToastStack />
    </>
  );
}
