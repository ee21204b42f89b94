/*
 * Brings the accounts on the server and on this device into line in one pass: newer remote
 * accounts are pulled first, then local ones are pushed. The rules in the roster model decide the
 * direction for each account. Every write runs in a transaction over accounts and role
 * assignments, while requests to the server stay outside it.
 */
import { hasSameRoles } from '@/identity/model/role-assignments.ts';
import type { User } from '@/identity/model/user.ts';
import { logger } from '@/platform/log.ts';
import type { Stores, TransactionOver } from '@/store/types.ts';
import type { RemoteRosterUser } from '@/sync/model/identity-api.ts';
import type { RemoteIdentity } from '@/sync/model/remote-identity.ts';
import {
  shouldPullRosterUser,
  shouldPushRosterUser,
  timeAfterPush,
  toLocalUserFromRemote,
  toRemoteUserPayload,
} from '@/sync/model/user-roster.ts';

const rosterLog = logger.module('sync-engine');

export interface RosterReconcileResult {
  pulled: number;
  pushed: number;
  /**
   * Set only when the server did not hand over its list; a single refused push merely goes
   * uncounted.
   */
  error?: string;
}

export interface UserRosterDependencies {
  remoteIdentity: Pick<RemoteIdentity, 'listUsers' | 'pushUser'>;
  stores: Pick<Stores, 'users' | 'userRoleAssignments'>;
  transactionOver: TransactionOver;
}

/** The clinic's accounts lie on its server and on every device, so that people can sign in without a network. */
export class UserRoster {
  private readonly deps: UserRosterDependencies;

  constructor(deps: UserRosterDependencies) {
    this.deps = deps;
  }

  /** The step of the sync cycle. It never fails: the records are worth syncing even without the accounts. */
  async reconcileRemoteUserRoster(): Promise<void> {
    try {
      const { pulled, pushed, error } = await this.reconcileUserRoster();
      if (error !== undefined) {
        rosterLog.warn('Roster de usuários não reconciliado neste ciclo.', { error });
      } else if (pulled + pushed > 0) {
        rosterLog.info('Roster de usuários reconciliado (espelho).', { pulled, pushed });
      }
    } catch (error) {
      // What was pulled or pushed before the error remains; only the counts are lost.
      rosterLog.warn('Falha ao reconciliar roster de usuários no ciclo de sync.', { error: String(error) });
    }
  }

  async reconcileUserRoster(): Promise<RosterReconcileResult> {
    const { remoteIdentity, stores } = this.deps;
    const answer = await remoteIdentity.listUsers();
    if (!answer.ok) return { pulled: 0, pushed: 0, error: answer.message };
    // Read before the pulls, so the choice of what to push rests on the accounts as they were when
    // the run began.
    const localUsers = await stores.users.list();
    const result = { pulled: 0, pushed: 0 };
    for (const remote of answer.users) {
      if (await this.pullUser(remote)) result.pulled += 1;
    }
    const remoteUsers = new Map(answer.users.map((user) => [user.id, user]));
    for (const local of localUsers) {
      const remote = remoteUsers.get(local.id);
      // An account that the server did not list is not pushed from here.
      if (remote && shouldPushRosterUser(local, remote) && (await this.pushUser(local))) result.pushed += 1;
    }
    return result;
  }

  private async pullUser(remote: RemoteRosterUser): Promise<boolean> {
    return this.change(async () => {
      const { users, userRoleAssignments } = this.deps.stores;
      // Read inside the transaction, so the comparison holds until the write.
      const local = await users.getById(remote.id);
      if (!shouldPullRosterUser(remote, local)) return false;
      const user = toLocalUserFromRemote(remote, local, new Date().toISOString());
      await users.upsert(user);
      // Changed roles end the assignments still open for an account known here; a new account has
      // no former roles to compare.
      if (local && !hasSameRoles(local, user)) await userRoleAssignments.endOpenOf(user.id);
      return true;
    });
  }

  private async pushUser(local: User): Promise<boolean> {
    const answer = await this.deps.remoteIdentity.pushUser(toRemoteUserPayload(local));
    if (!answer.ok) return false;
    const acceptedAt = answer.user?.updatedAt;
    // An accepted push without a time in the answer still counts, but the local time stays as it
    // was.
    if (acceptedAt) {
      await this.change(async () => {
        const { users } = this.deps.stores;
        // The account may have been edited or removed during the request. The current record is
        // kept apart from its time, which is worked out from both versions, and a removed account
        // is not created again.
        const current = await users.getById(local.id);
        if (current) await users.upsert({ ...current, updatedAt: timeAfterPush(local, current, acceptedAt) });
      });
    }
    return true;
  }

  /** Nobody signs in or edits an account between the reading and the writing. */
  private change<Result>(work: () => Promise<Result>): Promise<Result> {
    // Both stores are named because a pull may write to either of them.
    return this.deps.transactionOver('users', 'userRoleAssignments').run(work);
  }
}
