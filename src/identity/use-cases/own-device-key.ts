import {
  getOrCreateDeviceId,
  getStoredTenantId,
  hasLocalDeviceKey,
  setDeviceKey,
} from '@/platform/device-values.ts';
import { logger } from '@/platform/log.ts';
import { readPlatformOnline } from '@/platform/network-status.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { readDeviceCredential } from '../model/identity-replies.ts';
import type { RemoteIdentity } from '../model/remote-identity.ts';
import type { AuthContext } from '../model/user.ts';
import type { OfflineAccounts } from './offline-accounts.ts';

export interface OwnDeviceKeyDependencies {
  remoteIdentity: RemoteIdentity;
  authSessions: Stores['authSessions'];
  offlineAccounts: OfflineAccounts;
  transaction: TransactionRunner;
}

/**
 * Gets whoever signed in on a shared device their own key for the clinic's server, which takes all that comes with
 * a key for the work of the person it was issued to.
 */
export class OwnDeviceKey {
  private readonly deps: OwnDeviceKeyDependencies;

  constructor(deps: OwnDeviceKeyDependencies) {
    this.deps = deps;
  }

  /** Whether there is a clinic to ask, and a key that may be somebody else's. */
  get isNeeded(): boolean {
    return hasLocalDeviceKey() && getStoredTenantId() !== null;
  }

  /** Behind the person's back, who is at work already. */
  request(context: AuthContext, password: string, typedCode: string): void {
    if (!readPlatformOnline()) return;
    this.fetchKey(context, password, typedCode).catch((error: unknown) => {
      logger.module('auth-service').warn('Chave própria do usuário não obtida.', { error: String(error) });
    });
  }

  /** Whatever the server answers, the person stays in: the sign-in on this device has decided. */
  private async fetchKey({ session, user }: AuthContext, password: string, typedCode: string): Promise<void> {
    const { remoteIdentity, authSessions, offlineAccounts, transaction } = this.deps;
    const tenantId = getStoredTenantId();
    const code = typedCode.trim() && { totpCode: typedCode };
    const login = { login: user.login.trim(), password, deviceId: getOrCreateDeviceId(), ...code };
    const reply = await remoteIdentity.login(login);
    if (!reply.ok && reply.requiresTotp) return offlineAccounts.noteTwoStepElsewhere(user.id);
    if (!reply.ok || reply.session.user.id !== user.id) return;
    // The next person may have signed in meanwhile: a late answer must not take their key away.
    await transaction.run(async () => {
      const current = await authSessions.readCurrentSession();
      const isSameClinic =
        [tenantId, ''].includes(reply.session.tenantId) && getStoredTenantId() === tenantId;
      if (current?.id === session.id && isSameClinic) setDeviceKey(readDeviceCredential(reply), user.id);
    });
  }
}
