/*
 * Gives the sign-in fields of the application state for somebody signed in and for nobody; both
 * set the same four, so patching one over the other leaves nothing of the previous person.
 */
import { type AppState, NOBODY } from '@/app/app-state.tsx';
import type { AuthContext } from '../model/user.ts';

type AuthFields = Pick<AppState, 'authStatus' | 'currentUser' | 'currentUserId' | 'sessionExpiresAt'>;

/** `initial_sync` where the device has yet to fetch the clinic's data. */
export function signedInState(
  { user, session }: AuthContext,
  authStatus: 'authenticated' | 'initial_sync' = 'authenticated',
): AuthFields {
  return { authStatus, currentUser: user, currentUserId: user.id, sessionExpiresAt: session.expiresAt };
}

export const SIGNED_OUT_STATE: AuthFields = {
  authStatus: 'unauthenticated',
  currentUser: null,
  currentUserId: NOBODY,
  sessionExpiresAt: null,
};
