import type { Table } from 'dexie';
import type { AuthSession } from '@/identity/model/user.ts';
import { getDatabase } from '../database.ts';
import type { AuthSessionRow } from '../rows.ts';

const CURRENT = 'current';

/** The device has one sign-in at a time: writing a session ends the one before. */
export class AuthSessionsRepository {
  private get table(): Table<AuthSessionRow, string> {
    return getDatabase().authSessions;
  }

  async readCurrentSession(): Promise<AuthSession | null> {
    const row = await this.table.get(CURRENT);
    if (row === undefined) return null;
    const { key, sessionId, updatedAt, ...session } = row;
    return {
      ...session,
      id: sessionId,
      // Sessions of early versions knew one role and no policy.
      roleCodes: session.roleCodes ?? [],
      permissionSnapshot: session.permissionSnapshot ?? [],
      scopeSnapshot: session.scopeSnapshot ?? [],
      policyVersion: session.policyVersion ?? 1,
    };
  }

  async writeCurrentSession({ id, ...session }: AuthSession): Promise<void> {
    await this.table.put({ ...session, key: CURRENT, sessionId: id, updatedAt: new Date().toISOString() });
  }

  async clearCurrentSession(): Promise<void> {
    await this.table.delete(CURRENT);
  }
}
