import { isDeviceKeyOf } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';
import type { RemoteIdentity } from '@/sync/model/remote-identity.ts';
import { buildOtpauthUri, type TotpSetup } from '../model/authenticator.ts';
import { type Outcome, refuse } from '../model/outcome.ts';
import { can } from '../model/permission-checks.ts';
import { actorOf } from '../model/security-event.ts';
import { CLEARED_TOTP_FIELDS, type User } from '../model/user.ts';
import { SIGN_IN_AGAIN } from './account-publisher.ts';
import type { AccountRecords } from './account-records.ts';
import type { CurrentSession } from './current-session.ts';
import { generateTotpSecret, verifyTotpCode } from './one-time-codes.ts';
import type { PasswordCheck } from './password-check.ts';
import { generateRecoveryCodes, hashRecoveryCodes } from './recovery-codes.ts';

const ISSUER = 'Ostrel';

export interface TwoStepVerificationDependencies {
  users: Stores['users'];
  remoteIdentity: RemoteIdentity;
  session: CurrentSession;
  passwords: PasswordCheck;
  accounts: AccountRecords;
}

/**
 * The second factor of an account. The server asks for it on every device, so it learns of changes first; the
 * clinic's list of users doesn't carry it, so the account's `updatedAt` stays.
 */
export class TwoStepVerification {
  private readonly deps: TwoStepVerificationDependencies;

  constructor(deps: TwoStepVerificationDependencies) {
    this.deps = deps;
  }

  /** Stores nothing: the secret counts once a code made from it was confirmed. */
  beginTotpSetup(login: string): TotpSetup {
    const secret = generateTotpSecret();
    return { secret, uri: buildOtpauthUri({ secret, login, issuer: ISSUER }) };
  }

  /** Gives the recovery codes in clear, this once. */
  async confirmTotpSetup(
    secret: string,
    code: string,
    password: string,
  ): Promise<Outcome<{ recoveryCodes: string[] }>> {
    const { remoteIdentity, accounts } = this.deps;
    const confirmed = await this.confirm(password);
    if (!confirmed.ok) return confirmed;
    const verified = await verifyTotpCode(secret, code);
    if (!verified.valid) {
      return refuse('Código inválido. Confira o horário do celular e tente o código atual.');
    }
    const recoveryCodes = generateRecoveryCodes();
    const { recoverySalt, recoveryHashes } = await hashRecoveryCodes(recoveryCodes);
    const enrollment = { password, secret, code, recoverySalt, recoveryHashes };
    const enrolled = await remoteIdentity.enrollTotp(enrollment);
    if (!enrolled.ok) return refuse(enrolled.message);
    const twoStep = {
      totpSecret: secret,
      totpEnabledAt: new Date().toISOString(),
      totpLastUsedStep: verified.step,
      totpRecoveryHashes: recoveryHashes,
      totpRecoverySalt: recoverySalt,
    };
    await accounts.change(
      confirmed.user.id,
      () => twoStep,
      (user) => ({
        eventType: 'security.auth.totp_enabled',
        entityId: user.id,
        actor: actorOf(user),
        payload: { recoveryCodesIssued: recoveryCodes.length },
      }),
    );
    return { ok: true, recoveryCodes };
  }

  async disableTotp(password: string): Promise<Outcome> {
    const confirmed = await this.confirm(password);
    if (!confirmed.ok) return confirmed;
    const disabled = await this.deps.remoteIdentity.disableTotp({ password });
    if (!disabled.ok) return refuse(disabled.message);
    await this.deps.accounts.change(
      confirmed.user.id,
      () => CLEARED_TOTP_FIELDS,
      (user) => ({
        eventType: 'security.auth.totp_disabled',
        entityId: user.id,
        actor: actorOf(user),
      }),
    );
    return { ok: true };
  }

  /** For somebody who lost the phone: an administrator proves the own identity instead. */
  async resetUserTotp(targetUserId: string, password: string): Promise<Outcome> {
    const { users, session, remoteIdentity, accounts } = this.deps;
    if (!can(session.user, 'usuarios.totp.reset')) return refuse('Permissão insuficiente.');
    const confirmed = await this.confirm(password);
    if (!confirmed.ok) return confirmed;
    if (!(await users.getById(targetUserId))) return refuse('Usuário não encontrado.');
    const disabled = await remoteIdentity.disableTotp({ password, targetUserId });
    if (!disabled.ok) return refuse(disabled.message);
    await accounts.change(
      targetUserId,
      () => CLEARED_TOTP_FIELDS,
      (target) => ({
        eventType: 'security.user.totp_reset',
        entityId: targetUserId,
        actor: actorOf(confirmed.user),
        payload: { targetUserId, targetLogin: target.login },
      }),
    );
    return { ok: true };
  }

  /** The server goes by the key: with a colleague's, who has the same password, it would change their account. */
  private async confirm(password: string): Promise<Outcome<{ user: User }>> {
    const confirmed = await this.deps.passwords.confirm(password);
    if (!confirmed.ok || isDeviceKeyOf(confirmed.user.id)) return confirmed;
    return refuse(SIGN_IN_AGAIN);
  }
}
