import { getStoredTenantId } from '@/platform/device-values.ts';
import { logger } from '@/platform/log.ts';
import { readPlatformOnline } from '@/platform/network-status.ts';
import type { RemoteUserUpsert } from '@/sync/model/identity-api.ts';
import type { RemoteIdentity } from '@/sync/model/remote-identity.ts';
import { timeAfterPush, toRemoteUserPayload } from '@/sync/model/user-roster.ts';
import { type Outcome, refuse } from '../model/outcome.ts';
import type { User } from '../model/user.ts';
import type { AccountRecords } from './account-records.ts';

const authLogger = logger.module('auth-service');

export interface AccountPublisherDependencies {
  remoteIdentity: RemoteIdentity;
  accounts: AccountRecords;
}

/** Tells the clinic's server about accounts, so that the other devices learn of them. */
export class AccountPublisher {
  private readonly deps: AccountPublisherDependencies;

  constructor(deps: AccountPublisherDependencies) {
    this.deps = deps;
  }

  /** Gives the user as the server took it: with its time, or the two would go on overruling each other. */
  async send(user: User, password?: string): Promise<Outcome<{ user: User }>> {
    const payload: RemoteUserUpsert = toRemoteUserPayload(user);
    const answer = await this.deps.remoteIdentity.pushUser(password ? { ...payload, password } : payload);
    if (!answer.ok) return refuse(answer.message);
    return { ok: true, user: { ...user, updatedAt: answer.user?.updatedAt || user.updatedAt } };
  }

  /** After a change that stands here already; what doesn't arrive now goes out with a later sync. */
  async pushManagedUserIdentity(user: User): Promise<void> {
    if (!readPlatformOnline() || getStoredTenantId() === null) return;
    const sent = await this.send(user);
    if (!sent.ok) {
      authLogger.warn(
        'Usuário salvo localmente; identidade não sincronizada agora (reconciliação cuidará no próximo ciclo).',
        { userId: user.id, error: sent.message },
      );
      return;
    }
    await this.deps.accounts.change(user.id, (current) => ({
      updatedAt: timeAfterPush(user, current, sent.user.updatedAt),
    }));
  }
}
