/*
 * Lays out the top bar as named groups: navigation and logo, current module, sync state with the
 * account name, and settings with sign-out and the company mark. Route, navigation mode and drawer
 * state belong to the caller; the bar reads them and reports presses through its callbacks. The
 * user and the logo come from hooks.
 */
import { List, Menu } from 'lucide-react';
import type { ReactNode } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { getModuleTitle, type RouteKey } from '@/app/modules.ts';
import type { Navigate } from '@/app/navigation.ts';
import { useTenantVertical } from '@/app/vertical.ts';
import { IconButton } from '@/ui/index.ts';
import { PRIMARY_NAVIGATION_ID } from '../frame/primary-navigation.tsx';
import type { ViewportLayout } from '../frame/viewport.ts';
import { AccountName, SignOutButton } from './account.tsx';
import { CompanyMark } from './company-mark.tsx';
import { DensityToggle, ThemeToggle } from './display-settings.tsx';
import { SyncControl } from './sync-control.tsx';
import './top-bar.css';

/**
 * Names the logo button for both tooltip and screen reader, which is why the image inside has an
 * empty alt.
 */
const HOME_LABEL = 'Ir para o dashboard — Ostrel Vidoda';

interface TopBarProps {
  route: RouteKey;
  mode: ViewportLayout['navigationMode'];
  /**
   * Has an effect in drawer mode alone, where it becomes the toggle's aria-expanded.
   */
  drawerOpen: boolean;
  /** Missing where the navigation has only one form. */
  onToggleNavigation: (() => void) | undefined;
  /**
   * The logo calls it with 'dashboard', and the sync control passes it on to the sync centre.
   */
  onNavigate: Navigate;
}

/**
 * One button serves two purposes. In drawer mode it controls a panel, so it carries aria-expanded
 * and an aria-controls that has to match the id of the navigation; in the other modes it changes
 * the navigation's density and needs only a label.
 */
export function TopBar({ route, mode, drawerOpen, onToggleNavigation, onNavigate }: TopBarProps) {
  // There may be no user; the name is then left out, while the display settings and the sign-out
  // button don't depend on it.
  const { user } = useCurrentUser();
  const { logoSrc } = useTenantVertical();
  const title = getModuleTitle(route);
  const ToggleIcon = mode === 'sidebar' ? List : Menu;
  // The drawer holds them at its foot, near the thumb.
  const hasAccount = mode !== 'drawer';

  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the page's own header is a banner, which has a name
    <header className="erp-topbar" aria-label="Barra superior do sistema">
      <Group label="Navegação e identidade do sistema">
        {onToggleNavigation && (
          <IconButton
            icon={<ToggleIcon className="icon icon--20" />}
            {...(mode === 'drawer'
              ? {
                  label: 'Abrir navegação',
                  'aria-expanded': drawerOpen,
                  'aria-controls': PRIMARY_NAVIGATION_ID,
                }
              : { label: 'Alternar densidade da navegação' })}
            onClick={onToggleNavigation}
          />
        )}
        <button
          type="button"
          aria-label={HOME_LABEL}
          title={HOME_LABEL}
          onClick={() => onNavigate('dashboard')}
        >
          <img className="erp-logo" src={logoSrc} alt="" />
        </button>
      </Group>
      <Group label="Módulo atual e breadcrumb" className="erp-topbar__module">
        <span className="sr">Módulo atual</span>
        <b>{title}</b>
        <span>Operação / {title}</span>
      </Group>
      <Group label="Estado operacional">
        <SyncControl onNavigate={onNavigate} />
        {hasAccount && user && <AccountName user={user} />}
      </Group>
      <Group label="Conta, saída e identidade da empresa">
        {hasAccount && <DensityToggle />}
        {hasAccount && <ThemeToggle />}
        {hasAccount && <SignOutButton />}
        <CompanyMark />
      </Group>
    </header>
  );
}

/**
 * Gives each part of the bar a role and a name, so that assistive technology can tell the parts
 * apart.
 */
function Group({
  label,
  className = '',
  children,
}: {
  label: string;
  /**
   * Needs its empty default: in the template string below, undefined would become a class called
   * "undefined".
   */
  className?: string;
  children: ReactNode;
}) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: these are no form fields
    <div className={`erp-topbar__group ${className}`} role="group" aria-label={label}>
      {children}
    </div>
  );
}
