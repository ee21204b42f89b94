import { useState } from 'react';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { useModuleNavigation } from '@/app/navigation.ts';
import { BootstrapMasterScreen } from '@/identity/screens/sign-in/bootstrap-master-screen.tsx';
import { LoginScreen } from '@/identity/screens/sign-in/login-screen.tsx';
import { AppShell } from './frame/app-shell.tsx';
import { LegalAcceptanceGate } from './legal/acceptance-gate.tsx';
import { ModuleRoute } from './module-route.tsx';
import { FailedStartScreen } from './start-up/failed-start-screen.tsx';
import { InitialSyncScreen } from './start-up/initial-sync-screen.tsx';
import { useShownModule } from './use-shown-module.ts';
import './start-up/start-up.css';

/** What the application shows in each state of its start and of the sign-in. */
export function AppScreen() {
  const bootStatus = useAppField('bootStatus');
  const startNotice = useAppField('startNotice');
  const authStatus = useAppField('authStatus');
  const { userId, user } = useCurrentUser();
  const route = useShownModule();
  const navigate = useModuleNavigation();

  if (bootStatus === 'error') return <FailedStartScreen />;
  if (bootStatus !== 'ready' || authStatus === 'loading') {
    return (
      <p className="erp-starting" role="status">
        {startNotice || 'Inicializando sistema...'}
      </p>
    );
  }
  if (authStatus === 'bootstrap_required') return <FirstAccess />;
  if (authStatus === 'initial_sync') return <InitialSyncScreen />;
  if (authStatus === 'unauthenticated') return <LoginScreen />;
  return (
    // Another tab can sign in somebody else, who must not find what the first user had open.
    <AppShell key={userId} route={route} onNavigate={navigate}>
      <ModuleRoute route={route} />
      {user && <LegalAcceptanceGate key={user.login} userLogin={user.login} />}
    </AppShell>
  );
}

/** An installation without users: sign in to a clinic that exists, or create its first master here. */
function FirstAccess() {
  const reason = useAppField('bootstrapReason') ?? 'empty_installation';
  const [wantsMaster, setWantsMaster] = useState(false);
  if (!wantsMaster) {
    return (
      <LoginScreen
        bootstrapRequired
        bootstrapReason={reason}
        onCreateBootstrapMaster={() => setWantsMaster(true)}
      />
    );
  }
  return (
    <BootstrapMasterScreen
      mode={reason === 'orphaned_local_database' ? 'recovery' : 'initial'}
      onCancel={() => setWantsMaster(false)}
    />
  );
}
