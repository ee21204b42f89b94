import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { normalizeCompanyProfile } from '@/admin/model/company-profile.ts';
import { type AppState, AppStateProvider, INITIAL_APP_STATE, useAppState } from '@/app/app-state.tsx';
import { readModuleFromLocation } from '@/app/module-urls.ts';
import { initializeLocalDatabase } from '@/container/index.ts';
import { resolveAuthorization } from '@/identity/model/permission-checks.ts';
import { toUserSnapshot } from '@/identity/model/user-snapshot.ts';
import { AppScreen } from '@/shell/app-screen.tsx';
import { loadClinic } from '@tests/support/clinic/load-clinic.ts';
import { SHELL_SCENES } from './shell-scenes.ts';
import '@/ui/styles/index.css';
import '@/shell/shell.css';

/**
 * The application without its start-up and sign-in, for pictures and tests: "?user=recepcao&scene=offline" puts
 * somebody of the sample clinic and a state of the system into it.
 */
async function openShell(): Promise<void> {
  const asked = new URLSearchParams(window.location.search);
  const database = await initializeLocalDatabase();
  if ((await database.users.count()) === 0) await loadClinic(database, { clients: 40, years: 1 });
  const user = await database.users.get({ loginNormalized: asked.get('user') ?? 'marina' });
  if (!user) throw new Error('Nobody of the sample clinic has this login.');
  const profile = await database.company.get('profile');
  const initialState: AppState = {
    ...INITIAL_APP_STATE,
    bootStatus: 'ready',
    authStatus: 'authenticated',
    syncStatus: 'synced',
    currentUser: toUserSnapshot(user, resolveAuthorization(user, [], [])),
    companyProfile: normalizeCompanyProfile(profile?.value),
    health: { status: 'ok' },
    activeModule: readModuleFromLocation(window.location),
    ...SHELL_SCENES[asked.get('scene') ?? ''],
  };
  const root = document.getElementById('root');
  if (!root) return;
  createRoot(root).render(
    <StrictMode>
      <AppStateProvider initialState={initialState}>
        <SignedIn />
      </AppStateProvider>
    </StrictMode>,
  );
}

function SignedIn() {
  const { patchState } = useAppState();
  return <AppScreen onSignOut={() => patchState({ authStatus: 'unauthenticated', currentUser: null })} />;
}

await openShell();
