/*
 * Signs somebody in with the login, password and second factor that this device has stored.
 * `login` finds the account and has the password checked, then the code, and collects the field
 * changes that both leave behind. `enter` first tries to get a missing device key from the server,
 * then writes the changes, the new session and the event in one transaction. Refused attempts are
 * recorded or counted on the way, except when a code is merely still to be typed.
 */
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { refused } from '../model/outcome.ts';
import { actorOf } from '../model/security-event.ts';
import {
  type LoginUserOption,
  type SignInOutcome,
  type SignInRefusal,
  selectSignInUser,
  toLoginUserOption,
} from '../model/sign-in.ts';
import { LOCKED_MESSAGE } from '../model/sign-in-lock.ts';
import { isTwoStepOn, normalizeLogin, type TotpFields, type User } from '../model/user.ts';
import type { AccountRecords } from './account-records.ts';
import type { AuthService } from './auth-service.ts';
import type { DeviceProvisioning } from './device-provisioning.ts';
import type { OwnDeviceKey } from './own-device-key.ts';
import type { PasswordCheck } from './password-check.ts';
import { verifySecondFactor } from './second-factor.ts';

const WRONG_CREDENTIALS_MESSAGE = 'Login ou senha inválidos.';

export interface LocalSignInDependencies {
  users: Stores['users'];
  passwords: PasswordCheck;
  authService: AuthService;
  provisioning: DeviceProvisioning;
  ownDeviceKey: OwnDeviceKey;
  accounts: AccountRecords;
  transaction: TransactionRunner;
}

/** Signing in against the accounts that this device knows: in the stable too, where there is no network. */
export class LocalSignIn {
  private readonly deps: LocalSignInDependencies;

  constructor(deps: LocalSignInDependencies) {
    this.deps = deps;
  }

  /** Whom the sign-in screen offers. */
  async listLoginUsers(): Promise<LoginUserOption[]> {
    const users = await this.deps.users.listActive();
    return users.sort((a, b) => compareAlphaNumeric(a.fullName, b.fullName)).map(toLoginUserOption);
  }

  async login(login: string, password: string, totpCode = ''): Promise<SignInOutcome> {
    const { users, passwords } = this.deps;
    const loginNormalized = normalizeLogin(login);
    // Several rows can share one login, so a choice is made among them.
    const user = selectSignInUser(await users.listByLoginNormalized(loginNormalized));
    if (!user) return this.refuseStranger(loginNormalized);
    // The steps after a good password use `verdict.user`, not the row that was read before this
    // slow check.
    const verdict = await passwords.check(user, password);
    if (!verdict.ok) return verdict.isLocked ? this.refuseLocked(user) : this.refuseWrongPassword(user);
    // Asked only after the right password, so nobody else learns that the account has a second
    // factor.
    const secondFactor = await this.askSecondFactor(verdict.user, totpCode);
    if (!secondFactor.ok) return secondFactor;
    const trace = await passwords.traceOfSuccess(verdict.user, password);
    // `spent` holds the fields that mark a code as used. They reach the row only through `enter`;
    // without them the same code would work again.
    return this.enter(verdict.user, { ...secondFactor.spent, ...trace }, password, totpCode);
  }

  /** Signing in is no edit: `updatedAt` stays, or this device's copy would overrule the clinic's. */
  private async enter(
    known: User,
    trace: Partial<User>,
    password: string,
    totpCode: string,
  ): Promise<SignInOutcome> {
    const { accounts, authService, provisioning, ownDeviceKey, transaction } = this.deps;
    // Asked first: with a code that works once, a device that only now gets its key can't ask the server twice.
    const isKeyToRequest = ownDeviceKey.isNeeded;
    // Stays outside the transaction, because it may wait for the server. Offline or refused there,
    // it still returns a user and the sign-in goes on.
    const provisioned = await provisioning.ensureSyncDeviceAuthForLocalLogin(known, password, totpCode);
    const { user, deviceAuthProvisioned } = provisioned;
    const lastLoginAt = new Date().toISOString();
    // The clinic's account may have taken the place of the local one. The trace belongs to the row
    // that was checked, so it must not be written over another account: if a local id turns into
    // `user_tati`, that row gets only `lastLoginAt`.
    const changes = user.id === known.id ? { ...trace, lastLoginAt } : { lastLoginAt };
    // Each transaction of its own would add to the time that the person waits.
    const outcome = await transaction.run(async () => {
      const signedIn = await accounts.change(user.id, () => changes);
      if (!signedIn) return refused(WRONG_CREDENTIALS_MESSAGE);
      // Takes the user as just changed, so the session starts from the stored state.
      const started = await authService.rotateSession(signedIn);
      const { session, user: actor } = started.context;
      await accounts.record({
        eventType: 'security.auth.login_succeeded',
        entityId: user.id,
        actor: actorOf(actor),
        payload: { roleCodes: session.roleCodes, deviceAuthProvisioned },
      });
      return started;
    });
    // Only after the transaction has succeeded, and not awaited: the person does not wait for this
    // key.
    if (outcome.ok && isKeyToRequest) ownDeviceKey.request(outcome.context, password, totpCode);
    return outcome;
  }

  private async askSecondFactor(
    user: User,
    typed: string,
  ): Promise<{ ok: true; spent: Partial<TotpFields> } | SignInRefusal> {
    // An empty `spent` adds nothing to the changes when it is spread in `login`.
    if (!isTwoStepOn(user)) return { ok: true, spent: {} };
    const requiresTotp = true;
    // A blank code only makes the screen ask for one; it counts as no failure.
    if (!typed.trim()) return { ...refused('Informe o código do aplicativo autenticador.'), requiresTotp };
    const spent = await verifySecondFactor(user, typed);
    if (spent) return { ok: true, spent };
    // Wrong codes go to the same counter as wrong passwords, so guessing codes also leads to the
    // lock.
    await this.deps.passwords.countFailure(user, 'security.auth.totp_failed');
    return { ...refused('Código inválido ou já utilizado.'), requiresTotp };
  }

  /**
   * There is no row to count a failure on, so only an event is left, under the typed login or
   * `unknown` if that was blank. The message is the one for a wrong password and does not tell
   * whether the login exists.
   */
  private async refuseStranger(loginNormalized: string): Promise<SignInRefusal> {
    await this.deps.accounts.record({
      eventType: 'security.auth.login_failed',
      entityId: loginNormalized || 'unknown',
      actor: { id: 'anonymous', login: loginNormalized || 'anonymous' },
      payload: { reason: 'user_not_found_or_inactive' },
      outcome: 'failure',
    });
    return refused(WRONG_CREDENTIALS_MESSAGE);
  }

  /**
   * Attempts during a lock are recorded but not passed to `countFailure`.
   */
  private async refuseLocked(user: User): Promise<SignInRefusal> {
    await this.deps.accounts.record({
      eventType: 'security.auth.login_rejected_locked',
      entityId: user.id,
      actor: actorOf(user),
      payload: { lockedUntil: user.lockedUntil },
      outcome: 'rejected',
    });
    return refused(LOCKED_MESSAGE);
  }

  private async refuseWrongPassword(user: User): Promise<SignInRefusal> {
    await this.deps.passwords.countFailure(user, 'security.auth.login_failed');
    return refused(WRONG_CREDENTIALS_MESSAGE);
  }
}
