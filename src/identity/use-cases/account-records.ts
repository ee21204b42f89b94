import type { AuditWriter } from '@/audit/model/event.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { hasSameRoles } from '../model/role-assignments.ts';
import { type SecurityEvent, toAuditEntry } from '../model/security-event.ts';
import type { User } from '../model/user.ts';

export interface AccountRecordsDependencies {
  stores: Pick<Stores, 'users' | 'userRoleAssignments'>;
  audit: AuditWriter;
  transaction: TransactionRunner;
}

/** Changes to accounts and the trail they leave. */
export class AccountRecords {
  private readonly deps: AccountRecordsDependencies;

  constructor(deps: AccountRecordsDependencies) {
    this.deps = deps;
  }

  add(user: User, event: SecurityEvent): Promise<void> {
    return this.deps.transaction.run(async () => {
      await this.save(user);
      await this.record(event);
    });
  }

  /**
   * Changes the account as it is stored now: a password takes a while to check, and meanwhile another tab or a
   * sync may have written the record. Gives nothing for somebody who is gone.
   */
  change(
    userId: string,
    patch: (user: User) => Partial<User>,
    describe?: (after: User, before: User) => SecurityEvent,
  ): Promise<User | undefined> {
    const { stores, transaction } = this.deps;
    return transaction.run(async () => {
      const before = await stores.users.getById(userId);
      if (!before) return undefined;
      const after = { ...before, ...patch(before) };
      await this.save(after, before);
      if (describe) await this.record(describe(after, before));
      return after;
    });
  }

  /** Call it inside the transaction that read `before`. */
  async save(user: User, before = user): Promise<void> {
    const { users, userRoleAssignments } = this.deps.stores;
    await users.upsert(user);
    if (!hasSameRoles(before, user)) await userRoleAssignments.endOpenOf(user.id);
  }

  async record(event: SecurityEvent): Promise<void> {
    await this.deps.audit.capture(toAuditEntry(event));
  }
}
