/*
 * Signs in a member of the sample clinic and renders the application from a state built by hand.
 * The query chooses the user and the scene, the hash chooses the module. The steps depend on each
 * other: the database is opened and filled before the login, and the acceptance of the legal
 * documents is recorded before anything is rendered.
 */
import '@/ui/styles/index.css';
import { loadClinic } from '@tests/support/clinic/load-clinic.ts';
import { SAMPLE_PASSWORD } from '@tests/support/clinic/staff.ts';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { type AppState, AppStateProvider, INITIAL_APP_STATE } from '@/app/app-state.tsx';
import { readModuleFromLocation } from '@/app/module-urls.ts';
import {
  companyProfileStore,
  initializeLocalDatabase,
  legalAcceptances,
  localSignIn,
} from '@/container/index.ts';
import { signedInState } from '@/identity/widgets/auth-state.ts';
import { StepUpAuthProvider } from '@/identity/widgets/step-up.tsx';
import { AppScreen } from '@/shell/app-screen.tsx';
import { SHELL_SCENES } from './shell-scenes.ts';

/**
 * The application without its start-up, for pictures: "?user=recepcao&scene=offline" signs in somebody of the
 * sample clinic and shows a state of the system that is hard to bring about.
 */
async function openScene(): Promise<void> {
  const asked = new URLSearchParams(window.location.search);
  const database = await initializeLocalDatabase();
  // The sample data is loaded only into a database without users, so a reload or a second tab
  // keeps what is already stored.
  if ((await database.users.count()) === 0) await loadClinic(database, { clients: 40, years: 1 });
  const signIn = await localSignIn.login(asked.get('user') ?? 'marina', SAMPLE_PASSWORD);
  const scene = asked.get('scene') ?? '';
  // This scene works by leaving out a step: without the recorded acceptance, its empty entry among
  // the scenes is enough.
  if (scene !== 'legal-documents') {
    await legalAcceptances.recordLegalAcceptance({ acceptedByEmail: 'marina', userAgent: null });
  }
  const root = document.getElementById('root');
  if (!signIn.ok || !root) throw new Error('Nobody of the sample clinic has this login.');
  // Later spreads win. The scene "offline" replaces "synced" and the good health set here; a
  // missing or unknown scene adds nothing, because spreading undefined is allowed.
  const initialState: AppState = {
    ...INITIAL_APP_STATE,
    ...signedInState(signIn.context),
    bootStatus: 'ready',
    syncStatus: 'synced',
    companyProfile: await companyProfileStore.reloadCompanyProfile(),
    health: { status: 'ok' },
    activeModule: readModuleFromLocation(window.location),
    ...SHELL_SCENES[scene],
  };
  createRoot(root).render(
    <StrictMode>
      <AppStateProvider initialState={initialState}>
        <StepUpAuthProvider>
          <AppScreen />
        </StepUpAuthProvider>
      </AppStateProvider>
    </StrictMode>,
  );
}

await openScene();
