import { getStoredTenantId } from '@/platform/device-values.ts';
import { logger } from '@/platform/log.ts';
import { readPlatformOnline } from '@/platform/network-status.ts';
import { type Outcome, type Refusal, refused } from '../model/outcome.ts';
import type { RemoteAnswer, RemoteFailure, RemoteIdentity } from '../model/remote-identity.ts';
import type { User } from '../model/user.ts';
import { type RosterReconcileResult, toRemoteUserPayload } from '../model/user-roster.ts';

const authLogger = logger.module('auth-service');

export interface AccountPublisherDependencies {
  remoteIdentity: RemoteIdentity;
  /** Takes over the clinic's accounts, and sends what was edited here. */
  reconcileUserRoster: () => Promise<RemoteAnswer<RosterReconcileResult>>;
}

/** What people read when the server doesn't take a change. */
export interface PublishingTexts {
  unanswered: string;
  /** Before the server's own words. */
  refused?: string;
}

/**
 * Tells the clinic's server about accounts, so that the other devices learn of them. An installation without a
 * clinic has accounts that no server knows, and asks none about them.
 */
export class AccountPublisher {
  private readonly deps: AccountPublisherDependencies;

  constructor(deps: AccountPublisherDependencies) {
    this.deps = deps;
  }

  /** Brings the accounts here to where the clinic has them now, and tells which of them its server knows. */
  async refresh(texts: PublishingTexts): Promise<Outcome<{ listedIds: ReadonlySet<string> }>> {
    if (getStoredTenantId() === null) return { ok: true, listedIds: new Set() };
    if (!readPlatformOnline()) return refused(texts.unanswered);
    const answer = await this.deps.reconcileUserRoster();
    return answer.ok ? answer : explain(answer, texts);
  }

  /** Gives the user as the server took it: with its time, or the two would go on overruling each other. */
  async send(user: User, texts: PublishingTexts, password?: string): Promise<Outcome<{ user: User }>> {
    if (getStoredTenantId() === null) return { ok: true, user };
    const payload = toRemoteUserPayload(user);
    const answer = await this.deps.remoteIdentity.pushUser(password ? { ...payload, password } : payload);
    if (!answer.ok) return explain(answer, texts);
    return { ok: true, user: { ...user, updatedAt: answer.user?.updatedAt || user.updatedAt } };
  }

  /** After a change that stands here already; what doesn't arrive now goes out with a later sync. */
  async pushManagedUserIdentity(userId: string): Promise<void> {
    if (!readPlatformOnline() || getStoredTenantId() === null) return;
    const answer = await this.deps.reconcileUserRoster();
    if (answer.ok) return;
    authLogger.warn(
      'Usuário salvo localmente; identidade não sincronizada agora (reconciliação cuidará no próximo ciclo).',
      { userId, error: answer.message },
    );
  }
}

export const SIGN_IN_AGAIN = 'Saia e entre de novo com internet para continuar.';

function explain({ isUnanswered, status, message }: RemoteFailure, texts: PublishingTexts): Refusal {
  if (isUnanswered) return refused(texts.unanswered);
  // Whoever signed in without a network may work with somebody else's key, or one that was withdrawn.
  if (status === 401 || status === 403) return refused(SIGN_IN_AGAIN);
  return refused(`${texts.refused ?? ''}${message}`);
}
