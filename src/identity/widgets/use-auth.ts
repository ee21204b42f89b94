/*
 * Offers the sign-in state and the operations that change it. Those that sign somebody in pass
 * through `enter`, which waits for the outcome and patches the application state only on success;
 * the caller gets the outcome either way and shows the refusal. Local ways in lead to
 * `authenticated`, those through the server to `initial_sync`.
 */
import { useMemo } from 'react';
import { useAppField, useAppStateOperations } from '@/app/app-state.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { authService, firstMaster, localSignIn, serverSignIn } from '@/container/index.ts';
import { getOrCreateDeviceId } from '@/platform/device-values.ts';
import type {
  RemoteLoginRequest,
  RemoteMasterRegistration,
  RemotePasswordReset,
} from '../model/identity-api.ts';
import type { FirstMasterForm } from '../model/new-user.ts';
import type { SignInOutcome } from '../model/sign-in.ts';
import { SIGNED_OUT_STATE, signedInState } from './auth-state.ts';

/**
 * Callers leave the device id out; `withDeviceId` adds it just before the request goes.
 */
type FromThisDevice<Request> = Omit<Request, 'deviceId'>;

/**
 * Defined outside the hook, so the live query gets the same function on each render.
 */
const listLoginUsers = () => localSignIn.listLoginUsers();

/** Who is signed in, and the ways in and out. What succeeds moves the application on by itself. */
export function useAuth() {
  const { patchState } = useAppStateOperations();
  const { result: availableUsers = [] } = useLiveQuery(listLoginUsers);
  // Memoised so that the operations keep their identity between renders while `patchState` does.
  const operations = useMemo(() => {
    async function enter(signIn: Promise<SignInOutcome>, authStatus: 'authenticated' | 'initial_sync') {
      const outcome = await signIn;
      if (outcome.ok) patchState(signedInState(outcome.context, authStatus));
      return outcome;
    }
    return {
      login: (login: string, password: string, totpCode?: string) =>
        enter(localSignIn.login(login, password, totpCode), 'authenticated'),
      createBootstrapMaster: (form: FirstMasterForm) =>
        enter(firstMaster.createBootstrapMaster(form), 'authenticated'),
      loginExistingAccount: (request: FromThisDevice<RemoteLoginRequest>) =>
        enter(serverSignIn.loginExistingAccount(withDeviceId(request)), 'initial_sync'),
      registerRemoteTenantMaster: (registration: FromThisDevice<RemoteMasterRegistration>) =>
        enter(serverSignIn.registerRemoteTenantMaster(withDeviceId(registration)), 'initial_sync'),
      // Skips `enter`: asking for a reset signs nobody in.
      requestRemotePasswordReset: (request: { login: string }) =>
        serverSignIn.requestRemotePasswordReset(request),
      confirmRemotePasswordReset: (reset: FromThisDevice<RemotePasswordReset>) =>
        enter(serverSignIn.confirmRemotePasswordReset(withDeviceId(reset)), 'initial_sync'),
      logout: async () => {
        // The state changes only after the service has finished; if it throws, the person still
        // shows as signed in.
        await authService.logout();
        patchState(SIGNED_OUT_STATE);
      },
    };
  }, [patchState]);
  return {
    authStatus: useAppField('authStatus'),
    user: useAppField('currentUser'),
    sessionExpiresAt: useAppField('sessionExpiresAt'),
    availableUsers,
    ...operations,
  };
}

function withDeviceId<Request extends object>(request: Request): Request & { deviceId: string } {
  return { ...request, deviceId: getOrCreateDeviceId() };
}
