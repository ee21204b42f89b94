import type { RemoteRosterUser } from '@/identity/model/identity-api.ts';
import { hasSameAccess } from '@/identity/model/managed-user.ts';
import type { RemoteAnswer, RemoteIdentity } from '@/identity/model/remote-identity.ts';
import { hasSameRoles } from '@/identity/model/role-assignments.ts';
import type { User } from '@/identity/model/user.ts';
import {
  afterPush,
  joinRosterUser,
  type RosterReconcileResult,
  shouldPullRosterUser,
  shouldPushRosterUser,
  toLocalUserFromRemote,
  toRemoteUserPayload,
} from '@/identity/model/user-roster.ts';
import { logger } from '@/platform/log.ts';
import type { Stores } from '@/store/types.ts';
import { AccountsMadeHere, type AccountsMadeHereDependencies } from './accounts-made-here.ts';

const rosterLog = logger.module('sync-engine');

export interface UserRosterDependencies extends AccountsMadeHereDependencies {
  remoteIdentity: Pick<RemoteIdentity, 'listUsers' | 'pushUser'>;
  stores: Pick<Stores, 'users' | 'userRoleAssignments' | 'encounters'>;
}

/** The clinic's accounts lie on its server and on every device, so that people can sign in without a network. */
export class UserRoster {
  private readonly deps: UserRosterDependencies;
  private readonly accountsMadeHere: AccountsMadeHere;

  constructor(deps: UserRosterDependencies) {
    this.deps = deps;
    this.accountsMadeHere = new AccountsMadeHere(deps);
  }

  /** The step of the sync cycle. It never fails: the records are worth syncing even without the accounts. */
  async reconcileRemoteUserRoster(): Promise<void> {
    try {
      const answer = await this.reconcileUserRoster();
      if (!answer.ok) {
        rosterLog.warn('Roster de usuários não reconciliado neste ciclo.', { error: answer.message });
      } else if (answer.pulled + answer.pushed > 0) {
        const { pulled, pushed } = answer;
        rosterLog.info('Roster de usuários reconciliado (espelho).', { pulled, pushed });
      }
    } catch (error) {
      rosterLog.warn('Falha ao reconciliar roster de usuários no ciclo de sync.', { error: String(error) });
    }
  }

  async reconcileUserRoster(): Promise<RemoteAnswer<RosterReconcileResult>> {
    const { remoteIdentity, stores } = this.deps;
    const versions = new Map((await stores.users.list()).map(({ id, updatedAt }) => [id, updatedAt]));
    const answer = await remoteIdentity.listUsers();
    if (!answer.ok) return answer;
    const result = { pulled: 0, pushed: 0 };
    for (const remote of answer.users) {
      const { user, isPulled } = await this.takeOver(remote, versions.get(remote.id));
      if (isPulled) result.pulled += 1;
      if (user && shouldPushRosterUser(user, remote) && (await this.pushUser(user))) result.pushed += 1;
    }
    // What an account learned that way is for all devices.
    if (await this.accountsMadeHere.handOver(answer.users)) return this.reconcileUserRoster();
    return { ok: true, ...result, listedIds: new Set(answer.users.map(({ id }) => id)) };
  }

  /** Gives the account as it then stands here; nothing if it was edited since the list was asked for. */
  private takeOver(
    remote: RemoteRosterUser,
    versionAsked: string | undefined,
  ): Promise<{ user?: User; isPulled?: boolean }> {
    return this.change(async () => {
      const { users, userRoleAssignments } = this.deps.stores;
      const local = await users.getById(remote.id);
      if (local?.updatedAt !== versionAsked) return {};
      const now = new Date().toISOString();
      const isPulled = shouldPullRosterUser(remote, local);
      const user = local ? joinRosterUser(remote, local, now) : toLocalUserFromRemote(remote, local, now);
      // A write wakes every open window, and most lists bring nothing new.
      const isKnown = [local, user].every((version) => version?.updatedAt === remote.updatedAt);
      if (!isKnown || !local || !hasSameAccess(local, user)) await users.upsert(user);
      if (local && !hasSameRoles(local, user)) await userRoleAssignments.endOpenOf(user.id);
      return { user, isPulled };
    });
  }

  private async pushUser(local: User): Promise<boolean> {
    const answer = await this.deps.remoteIdentity.pushUser(toRemoteUserPayload(local));
    if (!answer.ok) return false;
    const acceptedAt = answer.user?.updatedAt;
    if (acceptedAt) {
      await this.change(async () => {
        const { users } = this.deps.stores;
        const current = await users.getById(local.id);
        if (current) await users.upsert(afterPush(local, current, acceptedAt));
      });
    }
    return true;
  }

  /** Nobody signs in or edits an account between the reading and the writing. */
  private change<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.deps.transactionOver('users', 'userRoleAssignments').run(work);
  }
}
