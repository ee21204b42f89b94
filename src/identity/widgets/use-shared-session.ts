import { useEffect, useEffectEvent } from 'react';
import { useAppField, useAppStateOperations } from '@/app/app-state.tsx';
import { subscribeLocalQuery } from '@/app/live-query.ts';
import { authService } from '@/container/index.ts';
import { logger } from '@/platform/log.ts';
import type { AuthContext } from '../model/user.ts';
import { SIGNED_OUT_STATE, signedInState } from './auth-state.ts';

const sessionLog = logger.module('shared-session');

/**
 * Signs this tab out, or somebody else in, when another tab or the clinic's list of users did. What was corrected of
 * the person shows at once: a new registration or signature must be on the next print.
 */
export function useSharedSession(): void {
  const { patchState } = useAppStateOperations();
  const hasStarted = useAppField('authStatus') !== 'loading';
  const currentUser = useAppField('currentUser');

  const follow = useEffectEvent((shared: AuthContext | null) => {
    if (authService.followSession(shared)) patchState(shared ? signedInState(shared) : SIGNED_OUT_STATE);
    // Most writes concern other accounts: a new object would have all screens read their lists again.
    else if (shared && currentUser && JSON.stringify(shared.user) !== JSON.stringify(currentUser)) {
      patchState({ currentUser: shared.user });
    }
  });

  useEffect(() => {
    if (!hasStarted) return;
    const subscription = subscribeLocalQuery(() => authService.readSharedContext(), {
      next: follow,
      error: (error) => sessionLog.error('Falha ao acompanhar a sessão', { error: String(error) }),
    });
    return subscription.unsubscribe;
  }, [hasStarted]);
}
