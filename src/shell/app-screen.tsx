import { useAppState } from '@/app/app-state.tsx';
import { EntrancePage } from '@/app/entrance-page.tsx';
import { useModuleNavigation } from '@/app/navigation.ts';
import { AppShell } from './frame/app-shell.tsx';
import { ModuleRoute } from './module-route.tsx';
import { FailedStartScreen } from './start-up/failed-start-screen.tsx';
import { InitialSyncScreen } from './start-up/initial-sync-screen.tsx';
import { UnderConstruction } from './under-construction.tsx';
import { useShownModule } from './use-shown-module.ts';

/** What the application shows, for each state of its start and of the sign-in. */
export function AppScreen({ onSignOut }: { onSignOut?: () => unknown }) {
  const { bootStatus, authStatus } = useAppState().state;
  const route = useShownModule();
  const navigate = useModuleNavigation();

  if (bootStatus === 'error') return <FailedStartScreen />;
  if (bootStatus !== 'ready' || authStatus === 'loading') {
    return (
      <p className="erp-starting" role="status">
        Inicializando sistema...
      </p>
    );
  }
  if (authStatus === 'initial_sync') return <InitialSyncScreen />;
  if (authStatus !== 'authenticated') {
    return (
      <EntrancePage>
        <UnderConstruction />
      </EntrancePage>
    );
  }
  return (
    <AppShell route={route} onNavigate={navigate} onSignOut={onSignOut}>
      <ModuleRoute route={route} />
    </AppShell>
  );
}
