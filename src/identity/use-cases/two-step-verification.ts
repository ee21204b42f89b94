/*
 * Turns an account's second factor on and off, for oneself or, with the right to do so, for a
 * colleague. Every change first goes through `confirm`, which checks the password and that the
 * device key belongs to the signed-in user. Then the server is told, and only when it has accepted
 * does `accounts.change` write the fields and the event on the device. A setup starts with
 * `beginTotpSetup`, whose secret the caller holds until it hands it back to `confirmTotpSetup`.
 */
import { refuse } from '@/lib/refusal.ts';
import { getStoredTenantId, isDeviceKeyOf } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';
import { buildOtpauthUri, type TotpSetup } from '../model/authenticator.ts';
import { accepted, type Outcome, outcomeOf } from '../model/outcome.ts';
import { can } from '../model/permission-checks.ts';
import type { RemoteIdentity } from '../model/remote-identity.ts';
import { actorOf } from '../model/security-event.ts';
import { CLEARED_TOTP_FIELDS, type User } from '../model/user.ts';
import { SIGN_IN_AGAIN } from './account-publisher.ts';
import type { AccountRecords } from './account-records.ts';
import type { CurrentSession } from './current-session.ts';
import { generateTotpSecret, verifyTotpCode } from './one-time-codes.ts';
import type { PasswordCheck } from './password-check.ts';
import { generateRecoveryCodes, hashRecoveryCodes } from './recovery-codes.ts';

/**
 * Goes into the otpauth address; authenticator apps show it beside the login.
 */
const ISSUER = 'Ostrel';
const NO_CLINIC_MESSAGE =
  'A verificação em duas etapas exige uma conta na nuvem. Saia e use “Criar nova conta” com o mesmo login e a mesma senha.';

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
  confirmTotpSetup(
    secret: string,
    code: string,
    password: string,
  ): Promise<Outcome<{ recoveryCodes: string[] }>> {
    return outcomeOf(async () => {
      const { remoteIdentity, accounts } = this.deps;
      const self = await this.confirm(password);
      // No last used step is passed, because a new secret has no used codes yet.
      const verified = await verifyTotpCode(secret, code);
      // `refuse` doesn't return, so below this point `verified` has a step.
      if (!verified.valid) {
        refuse('Código inválido. Confira o horário do celular e tente o código atual.');
      }
      const recoveryCodes = generateRecoveryCodes();
      const { recoverySalt, recoveryHashes } = await hashRecoveryCodes(recoveryCodes);
      // The server gets the salt and the hashes, never the recovery codes themselves.
      const enrollment = { password, secret, code, recoverySalt, recoveryHashes };
      // Must come before the local change. If the server turns the enrollment down, the device
      // keeps no secret that the server doesn't know.
      accepted(await remoteIdentity.enrollTotp(enrollment));
      const twoStep = {
        totpSecret: secret,
        totpEnabledAt: new Date().toISOString(),
        totpLastUsedStep: verified.step,
        totpRecoveryHashes: recoveryHashes,
        totpRecoverySalt: recoverySalt,
      };
      await accounts.change(
        self.id,
        () => twoStep,
        (user) => ({
          eventType: 'security.auth.totp_enabled',
          entityId: user.id,
          actor: actorOf(user),
          payload: { recoveryCodesIssued: recoveryCodes.length },
        }),
      );
      return { recoveryCodes };
    });
  }

  disableTotp(password: string): Promise<Outcome> {
    return outcomeOf(async () => {
      const self = await this.confirm(password);
      // Server first here as well: were it to refuse after a local change, the device would show
      // the factor as off while the server still asked for it.
      accepted(await this.deps.remoteIdentity.disableTotp({ password }));
      await this.deps.accounts.change(
        self.id,
        () => CLEARED_TOTP_FIELDS,
        (user) => ({
          eventType: 'security.auth.totp_disabled',
          entityId: user.id,
          actor: actorOf(user),
        }),
      );
      return {};
    });
  }

  /** For somebody who lost the phone: an administrator proves the own identity instead. */
  resetUserTotp(targetUserId: string, password: string): Promise<Outcome> {
    return outcomeOf(async () => {
      const { users, session, remoteIdentity, accounts } = this.deps;
      // Asked before the password and before the lookup, so somebody without the right doesn't
      // learn whether the account exists.
      if (!can(session.user, 'usuarios.totp.reset')) refuse('Permissão insuficiente.');
      const self = await this.confirm(password);
      if (!(await users.getById(targetUserId))) refuse('Usuário não encontrado.');
      // The password is the administrator's own; `targetUserId` names the account that loses its
      // second factor.
      accepted(await remoteIdentity.disableTotp({ password, targetUserId }));
      await accounts.change(
        targetUserId,
        () => CLEARED_TOTP_FIELDS,
        (target) => ({
          eventType: 'security.user.totp_reset',
          entityId: targetUserId,
          actor: actorOf(self),
          payload: { targetUserId, targetLogin: target.login },
        }),
      );
      return {};
    });
  }

  /** The server goes by the key: with a colleague's, who has the same password, it would change their account. */
  private async confirm(password: string): Promise<User> {
    const { user } = accepted<{ ok: true; user: User }>(await this.deps.passwords.confirm(password));
    if (isDeviceKeyOf(user.id)) return user;
    // Without a clinic there is no server account to change, so the message leads to creating one.
    // With a clinic the key is missing or somebody else's, and a new sign-in is asked for.
    return refuse(getStoredTenantId() === null ? NO_CLINIC_MESSAGE : SIGN_IN_AGAIN);
  }
}
