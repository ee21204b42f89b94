/*
 * Shows the modules open to the current user as buttons in labelled groups and marks the one on
 * screen. Permission is checked per module, before empty groups are dropped. The callbacks that
 * the caller passes decide which buttons the head has, and a click on a module only reports its
 * key: changing the route is left to the caller.
 */
import { ChevronLeft, ChevronRight, X } from 'lucide-react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { MODULE_NAVIGATION_GROUPS, type ModuleRegistryEntry, type RouteKey } from '@/app/modules.ts';
import { canRoute } from '@/identity/model/permission-checks.ts';
import { IconButton } from '@/ui/index.ts';
import { MODULE_ICONS } from './module-icons.ts';
import type { ViewportLayout } from './viewport.ts';

export const PRIMARY_NAVIGATION_ID = 'erp-primary-navigation';

interface PrimaryNavigationProps {
  route: RouteKey;
  mode: ViewportLayout['navigationMode'];
  /**
   * In rail mode this means that the rail is not pinned.
   */
  isCollapsed: boolean;
  /** Missing where the list has only one form. */
  onToggle: (() => void) | undefined;
  /** Missing unless the list lies over the content. */
  onClose: (() => void) | undefined;
  onNavigate: (route: RouteKey) => void;
}

/** The modules that the signed-in user may open. */
export function PrimaryNavigation(props: PrimaryNavigationProps) {
  const { route, mode, isCollapsed, onToggle, onClose, onNavigate } = props;
  const { user } = useCurrentUser();
  // The order of the two steps matters: a group is empty only after its refused modules are gone.
  // Without the second filter its label would stand over an empty list.
  const groups = MODULE_NAVIGATION_GROUPS.map(({ label, items }) => ({
    label,
    items: items.filter(({ key }) => canRoute(user, key)),
  })).filter(({ items }) => items.length > 0);

  // onClose also tells that the drawer is open, since AppShell passes it only then; aria-modal
  // therefore comes and goes with the close button.
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: over the content it is a dialog in all but its role
    <nav id={PRIMARY_NAVIGATION_ID} aria-label="Navegação principal" aria-modal={onClose ? true : undefined}>
      <div className="erp-sidebar__head">
        <div>
          <b>Módulos</b>
          <span>Operação veterinária</span>
        </div>
        {onToggle && (
          <IconButton
            icon={isCollapsed ? <ChevronRight className="icon" /> : <ChevronLeft className="icon" />}
            label={toggleLabel(mode, isCollapsed)}
            aria-expanded={!isCollapsed}
            onClick={onToggle}
          />
        )}
        {onClose && (
          <IconButton icon={<X className="icon icon--20" />} label="Fechar navegação" onClick={onClose} />
        )}
      </div>
      <div className="erp-nav">
        {groups.map(({ label, items }) => (
          <section key={label}>
            <p aria-hidden="true">{label}</p>
            <ul aria-label={label}>
              {items.map((entry) => (
                <li key={entry.key}>
                  <ModuleLink entry={entry} isCurrent={entry.key === route} onNavigate={onNavigate} />
                </li>
              ))}
            </ul>
          </section>
        ))}
      </div>
    </nav>
  );
}

interface ModuleLinkProps {
  entry: ModuleRegistryEntry;
  isCurrent: boolean;
  onNavigate: (route: RouteKey) => void;
}

function ModuleLink({ entry: { key, label }, isCurrent, onNavigate }: ModuleLinkProps) {
  // The capital letter is needed: JSX takes a lower-case name for an HTML tag, not for a variable
  // that holds a component.
  const Icon = MODULE_ICONS[key];
  return (
    <button
      type="button"
      title={label}
      aria-label={`Abrir módulo ${label}`}
      aria-current={isCurrent ? 'page' : undefined}
      onClick={() => onNavigate(key)}
    >
      <Icon className="icon icon--18" aria-hidden="true" />
      <span>{label}</span>
    </button>
  );
}

/**
 * Names what a press will do, not how things stand: a collapsed sidebar says 'Expandir menu'. The
 * rail has its own words because its toggle pins and unpins.
 */
function toggleLabel(mode: ViewportLayout['navigationMode'], isCollapsed: boolean): string {
  if (mode === 'rail') return isCollapsed ? 'Fixar menu expandido' : 'Voltar para menu compacto';
  return isCollapsed ? 'Expandir menu' : 'Recolher menu';
}
