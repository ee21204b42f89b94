/*
 * Starts the application and mounts its screens inside the error boundary. The effects follow one
 * another through the shared state: booting begins on mount, the company profile is followed once
 * the boot is ready, and the work after sign-in runs when the sign-in status becomes initial_sync.
 */
import { useEffect } from 'react';
import { useAppField, useAppStateOperations } from '@/app/app-state.tsx';
import { failureMessage } from '@/lib/failures.ts';
import { explainFullDisk } from '@/platform/full-disk.ts';
import { AppScreen } from './app-screen.tsx';
import { ErrorBoundary } from './error-boundary.tsx';
import { RestoreCover } from './restore-cover.tsx';
import { bootstrapApplicationOnce } from './start-up/bootstrap.ts';
import { followCompanyProfile } from './start-up/company-state.ts';
import { runPostLoginBootstrap } from './start-up/post-login.ts';

export function AppRoot() {
  const { patchState } = useAppStateOperations();
  const authStatus = useAppField('authStatus');
  const isRestoring = useAppField('isRestoring');
  const isReady = useAppField('bootStatus') === 'ready';

  useEffect(() => {
    bootstrapApplicationOnce(patchState).catch((error: unknown) => {
      const healthError = failureMessage(explainFullDisk(error)) || 'Falha no bootstrap da aplicação.';
      patchState({ bootStatus: 'error', syncStatus: 'error', healthError });
    });
  }, [patchState]);

  // React keeps the returned value as the cleanup, run when the application stops being ready or
  // unmounts.
  useEffect(() => (isReady ? followCompanyProfile(patchState) : undefined), [isReady, patchState]);

  useEffect(() => {
    if (authStatus !== 'initial_sync') return;
    // Another tab may sign out meanwhile: the application must not open for nobody.
    let isStillWaiting = true;
    void runPostLoginBootstrap(patchState).then(() => {
      if (isStillWaiting) patchState({ authStatus: 'authenticated' });
    });
    // Runs on each change of authStatus, so a late finish cannot turn a sign-out back into
    // 'authenticated'.
    return () => {
      isStillWaiting = false;
    };
  }, [authStatus, patchState]);

  return (
    <ErrorBoundary>
      <AppScreen />
      {isRestoring && <RestoreCover />}
    </ErrorBoundary>
  );
}
