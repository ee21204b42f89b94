import type { Stores } from '@/store/types.ts';
import { type Refusal, refused } from '../model/outcome.ts';
import { needsPasswordRehash } from '../model/password-fields.ts';
import { actorOf, type SecurityEvent } from '../model/security-event.ts';
import { countFailedAttempt, isLocked, LOCKED_MESSAGE, NO_FAILED_ATTEMPTS } from '../model/sign-in-lock.ts';
import type { User } from '../model/user.ts';
import type { AccountRecords } from './account-records.ts';
import type { CurrentSession } from './current-session.ts';
import { newPasswordFields, verifyPassword } from './passwords.ts';

export const SESSION_OVER_MESSAGE = 'Sessão expirada. Entre de novo.';

export interface PasswordCheckDependencies {
  stores: Pick<Stores, 'users' | 'authSessions'>;
  session: CurrentSession;
  accounts: AccountRecords;
}

export interface ConfirmationRefusal extends Refusal {
  /** The password was wrong, and another try is allowed. */
  readonly canRetry?: true;
}

export type PasswordVerdict = { ok: true; user: User } | { ok: false; isLocked: boolean };

/**
 * The one place where a password opens anything. Whoever guesses at the sign-in, at a dialog or at a card
 * runs into the same lock.
 */
export class PasswordCheck {
  private readonly deps: PasswordCheckDependencies;

  constructor(deps: PasswordCheckDependencies) {
    this.deps = deps;
  }

  /** Gives the account as it stands after the check. */
  async check(user: User, password: string): Promise<PasswordVerdict> {
    if (isLocked(user)) return { ok: false, isLocked: true };
    if (!(await verifyPassword(password, user))) return { ok: false, isLocked: false };
    // Guesses made at the same time in other tabs have locked the account meanwhile.
    const current = await this.deps.stores.users.getById(user.id);
    return current && !isLocked(current) ? { ok: true, user: current } : { ok: false, isLocked: true };
  }

  /** A wrong password or code: five in a row lock the account. */
  async countFailure(user: User, eventType: SecurityEvent['eventType'], sessionId?: string): Promise<void> {
    await this.deps.accounts.change(user.id, countFailedAttempt, (after) => ({
      eventType,
      entityId: user.id,
      actor: { ...actorOf(user), sessionId },
      payload: { failedLoginCount: after.failedLoginCount, lockedUntil: after.lockedUntil },
      outcome: 'failure',
    }));
  }

  /** What a success leaves in the account. */
  async traceOfSuccess(user: User, password: string): Promise<Partial<User>> {
    return { ...NO_FAILED_ATTEMPTS, ...(needsPasswordRehash(user) && (await newPasswordFields(password))) };
  }

  /** The signed-in person proves again who they are. */
  async confirm(password: string): Promise<{ ok: true; user: User } | ConfirmationRefusal> {
    const user = await this.readSignedInUser();
    if (!user) return refused(SESSION_OVER_MESSAGE);
    const verdict = await this.check(user, password);
    if (verdict.ok) {
      const trace = await this.traceOfSuccess(user, password);
      await this.deps.accounts.change(user.id, () => trace);
      return { ok: true, user: { ...verdict.user, ...trace } };
    }
    if (verdict.isLocked) return refused(LOCKED_MESSAGE);
    await this.countFailure(user, 'security.auth.reauth_failed', this.deps.session.context?.session.id);
    return { ...refused('Senha incorreta.'), canRetry: true };
  }

  private async readSignedInUser(): Promise<User | null> {
    const { session, stores } = this.deps;
    const stored = await stores.authSessions.readCurrentSession();
    // Another tab has signed out, or somebody else in: this tab must confirm nothing in their name.
    if (!session.context || stored?.id !== session.context.session.id) {
      session.context = null;
      return null;
    }
    const user = await stores.users.getById(session.context.user.id);
    return user?.isActive ? user : null;
  }
}
