import { isDiskFull } from '@/platform/full-disk.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { refused } from '../model/outcome.ts';
import type { PermissionCode } from '../model/permission-catalog.ts';
import { actorOf } from '../model/security-event.ts';
import { createSession, elevateSession, isExpired, renewSession, toAuthContext } from '../model/session.ts';
import type { AuthContext, AuthSession, User, UserSnapshot } from '../model/user.ts';
import type { AccountRecords } from './account-records.ts';
import type { CurrentSession } from './current-session.ts';
import { type ConfirmationRefusal, type PasswordCheck, SESSION_OVER_MESSAGE } from './password-check.ts';
import type { PermissionService } from './permission-service.ts';

export interface AuthServiceDependencies {
  stores: Pick<Stores, 'users' | 'authSessions'>;
  session: CurrentSession;
  permissions: PermissionService;
  passwords: PasswordCheck;
  accounts: AccountRecords;
  transaction: TransactionRunner;
  countBusinessRecords: () => Promise<number>;
}

export type BootstrapResult =
  | { status: 'authenticated'; context: AuthContext }
  | { status: 'unauthenticated' }
  | { status: 'bootstrap_required'; reason: 'empty_installation' | 'orphaned_local_database' };

/** Who is signed in on this installation. It has one session, which all its tabs share. */
export class AuthService {
  private readonly deps: AuthServiceDependencies;

  constructor(deps: AuthServiceDependencies) {
    this.deps = deps;
  }

  getCurrentContext(): AuthContext | null {
    return this.deps.session.context;
  }

  getCurrentUserSnapshot(): UserSnapshot | null {
    return this.deps.session.user;
  }

  isReauthElevated(): boolean {
    return this.deps.session.isElevated;
  }

  hasFreshReauth(code: PermissionCode): boolean {
    return this.deps.session.hasFreshReauth(code);
  }

  /** What the application starts with: the first master, the sign-in or the session that still holds. */
  async bootstrap(): Promise<BootstrapResult> {
    const { permissions, session, stores, countBusinessRecords } = this.deps;
    const countUsers = () => stores.users.count();
    const userCount = await withoutRoomGoOn(
      () => permissions.ensureAuthorizationSeed().then(countUsers),
      countUsers,
    );
    if (userCount === 0) {
      session.context = null;
      const isOrphaned = (await countBusinessRecords()) > 0;
      const reason = isOrphaned ? 'orphaned_local_database' : 'empty_installation';
      return { status: 'bootstrap_required', reason };
    }
    const context = await withoutRoomGoOn(
      () => this.validateSession(),
      () => this.enterStoredSession(),
    );
    return context ? { status: 'authenticated', context } : { status: 'unauthenticated' };
  }

  /** As it lies there, without renewing it. */
  private async enterStoredSession(): Promise<AuthContext | null> {
    const stored = await this.readStoredSession();
    const holds = stored !== null && !isExpired(stored.session);
    if (holds) return this.enter(stored.session, stored.user);
    this.deps.session.context = null;
    return null;
  }

  /** Ends whatever session there was. */
  async rotateSession(user: User): Promise<{ ok: true; context: AuthContext }> {
    const { stores, permissions, transaction } = this.deps;
    const session = await transaction.run(async () => {
      const created = createSession(user, await permissions.resolveAuthorizationForUser(user));
      await stores.authSessions.writeCurrentSession(created);
      return created;
    });
    return { ok: true, context: this.enter(session, user) };
  }

  /** Renews the stored session with the rights of today, or ends it. */
  async validateSession(): Promise<AuthContext | null> {
    const { stores, permissions, session, transaction } = this.deps;
    const renewed = await transaction.run(async () => {
      const stored = await this.readStoredSession();
      if (!stored || isExpired(stored.session)) {
        await stores.authSessions.clearCurrentSession();
        return null;
      }
      const authorization = await permissions.resolveAuthorizationForUser(stored.user);
      const next = renewSession(stored.session, stored.user, authorization);
      await stores.authSessions.writeCurrentSession(next);
      return { session: next, user: stored.user };
    });
    if (renewed) return this.enter(renewed.session, renewed.user);
    session.context = null;
    return null;
  }

  async logout(): Promise<void> {
    const { stores, session, accounts } = this.deps;
    const { user } = session;
    await stores.authSessions.clearCurrentSession();
    session.context = null;
    if (!user) return;
    await withoutRoomGoOn(() =>
      accounts.record({ eventType: 'security.auth.logout', entityId: user.id, actor: actorOf(user) }),
    );
  }

  /**
   * The session that all tabs share; null once it ended or its user was deactivated. Only reads: tabs call this
   * whenever the session's row changes, and a write would wake them all again.
   */
  async readSharedContext(): Promise<AuthContext | null> {
    const stored = await this.readStoredSession();
    return stored && toAuthContext(stored.session, stored.user);
  }

  /** Who was signed in here when their account was closed; their session lies there until the next start. */
  async findDismissed(): Promise<string | undefined> {
    const { users, authSessions } = this.deps.stores;
    const session = await authSessions.readCurrentSession();
    const user = session ? await users.getById(session.userId) : undefined;
    return user?.isActive === false ? user.fullName : undefined;
  }

  /** Takes over what another tab did; false when only the person's own data may have changed. */
  followSession(shared: AuthContext | null): boolean {
    const { session } = this.deps;
    const { context } = session;
    const isOther = shared?.session.id !== context?.session.id;
    // The own session stays: the identity may have been confirmed since the shared one was read.
    session.context = isOther || !context || !shared ? shared : { ...context, user: shared.user };
    return isOther;
  }

  /** A right password opens critical actions for the next minutes. */
  async confirmIdentity(password: string): Promise<{ ok: true } | ConfirmationRefusal> {
    const confirmed = await this.deps.passwords.confirm(password);
    if (!confirmed.ok) return confirmed;
    const context = await this.elevateStoredSession();
    if (!context) return refused(SESSION_OVER_MESSAGE);
    const { user, session } = context;
    this.deps.session.context = context;
    await this.deps.accounts.record({
      eventType: 'security.auth.reauth_succeeded',
      entityId: user.id,
      actor: actorOf(user),
      payload: { elevatedUntil: session.elevatedUntil },
    });
    return { ok: true };
  }

  async requireReauth(password: string): Promise<boolean> {
    return (await this.confirmIdentity(password)).ok;
  }

  private enter(session: AuthSession, user: User): AuthContext {
    const context = toAuthContext(session, user);
    this.deps.session.context = context;
    return context;
  }

  /** Null when the session ended while the password was being checked: it must not come back. */
  private async elevateStoredSession(): Promise<AuthContext | null> {
    const { stores, session, transaction } = this.deps;
    const { context } = session;
    return transaction.run(async () => {
      const stored = await stores.authSessions.readCurrentSession();
      if (!context || stored?.id !== context.session.id) return null;
      const elevated = elevateSession(stored);
      await stores.authSessions.writeCurrentSession(elevated);
      return { session: elevated, user: context.user };
    });
  }

  private async readStoredSession(): Promise<{ session: AuthSession; user: User } | null> {
    const { users, authSessions } = this.deps.stores;
    const session = await authSessions.readCurrentSession();
    if (!session || session.invalidatedAt) return null;
    const user = await users.getById(session.userId);
    return user?.isActive ? { session, user } : null;
  }
}

/**
 * A device without free space must still open, and let people leave: the clinic has to read its records, and to free
 * some.
 */
async function withoutRoomGoOn<Result>(
  write: () => Promise<Result>,
  readInstead?: () => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await write();
  } catch (error) {
    if (!isDiskFull(error)) throw error;
    // Of a disk without any room the browser lets nothing be read either, and doesn't say why.
    return readInstead?.().catch(() => Promise.reject(error));
  }
}
