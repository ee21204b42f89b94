import { useEffect } from 'react';
import { useAppField, useAppStateOperations } from '@/app/app-state.tsx';
import { subscribeLocalQuery } from '@/app/live-query.ts';
import { authService } from '@/container/index.ts';
import { logger } from '@/platform/log.ts';
import { SIGNED_OUT_STATE, signedInState } from './auth-state.ts';

const sessionLog = logger.module('shared-session');

/** Signs this tab out, or somebody else in, when another tab or the clinic's list of users did. */
export function useSharedSession(): void {
  const { patchState } = useAppStateOperations();
  const hasStarted = useAppField('authStatus') !== 'loading';
  useEffect(() => {
    if (!hasStarted) return;
    const subscription = subscribeLocalQuery(() => authService.readSharedContext(), {
      next: (shared) => {
        if (!authService.followSession(shared)) return;
        patchState(shared ? signedInState(shared) : SIGNED_OUT_STATE);
      },
      error: (error) => sessionLog.error('Falha ao acompanhar a sessão', { error: String(error) }),
    });
    return subscription.unsubscribe;
  }, [hasStarted, patchState]);
}
