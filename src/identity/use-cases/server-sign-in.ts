/*
 * Signs people in through the clinic's server and ties the device to their clinic. Sign-in,
 * registration and password reset first check the typed values, then ask `remoteIdentity`, and
 * pass a granted reply to `admit`. That binds the device, keeps the account and records what
 * happened; a session is opened only after it succeeded. A reset doesn't use its own reply for
 * this but signs in anew with the new password.
 */
import type {
  RemoteLoginRequest,
  RemoteMasterRegistration,
  RemotePasswordReset,
  RemoteSignIn,
} from '../model/identity-api.ts';
import { type Outcome, refused } from '../model/outcome.ts';
import { passwordProblem } from '../model/password-fields.ts';
import type { RemoteIdentity } from '../model/remote-identity.ts';
import { actorOf, type SecurityEvent } from '../model/security-event.ts';
import type { SignInOutcome } from '../model/sign-in.ts';
import { normalizeLogin, type User } from '../model/user.ts';
import type { AccountRecords } from './account-records.ts';
import type { AuthService } from './auth-service.ts';
import type { BlockedSwitch, ClinicBinding } from './clinic-binding.ts';
import type { OfflineAccounts } from './offline-accounts.ts';

/**
 * `binding` decides whether the device may belong to the clinic of a reply, and `offlineAccounts`
 * writes the account when the binding asks for it.
 */
export interface ServerSignInDependencies {
  remoteIdentity: RemoteIdentity;
  binding: ClinicBinding;
  offlineAccounts: OfflineAccounts;
  authService: AuthService;
  accounts: AccountRecords;
}

/** What goes through the clinic's server: a new device, a new clinic, a forgotten password. */
export class ServerSignIn {
  private readonly deps: ServerSignInDependencies;

  constructor(deps: ServerSignInDependencies) {
    this.deps = deps;
  }

  async loginExistingAccount({ tenantSlug = '', ...request }: RemoteLoginRequest): Promise<SignInOutcome> {
    if (!normalizeLogin(request.login)) return refused('Informe o login do usuário.');
    // Trimmed for this check alone; the password is sent exactly as typed, since blanks may be
    // part of it.
    if (!request.password.trim()) return refused('Informe a senha.');
    const slug = tenantSlug.trim();
    const eventType = 'security.auth.remote_login_bootstrap_succeeded';
    // A blank slug is left out of the request: spreading '' adds no field. ' aurora ' is sent as
    // 'aurora'.
    return this.signIn({ ...request, ...(slug && { tenantSlug: slug }) }, eventType);
  }

  async registerRemoteTenantMaster(registration: RemoteMasterRegistration): Promise<SignInOutcome> {
    const { remoteIdentity, binding, authService } = this.deps;
    // The binding is asked only about a complete form, and before the server creates anything.
    // Otherwise a clinic could come into being that this device then may not enter.
    const problem = registrationProblem(registration) ?? (await binding.refusalOfNewClinic(registration));
    if (problem) return refused(problem);
    const tenantSlug = registration.tenantSlug.trim();
    // The trimmed slug has to follow the spread, or the typed one would win.
    const reply = await remoteIdentity.registerMaster({ ...registration, tenantSlug });
    if (!reply.ok) return reply;
    const eventType = 'security.auth.remote_master_registered';
    const admitted = await this.admit(asMaster(reply), registration.password, eventType);
    return admitted.ok ? authService.rotateSession(admitted.user) : admitted;
  }

  async requestRemotePasswordReset({ login }: { login: string }): Promise<{ ok: boolean; message: string }> {
    if (!normalizeLogin(login)) return refused('Informe login ou e-mail para recuperação.');
    return this.deps.remoteIdentity.requestPasswordReset({ login });
  }

  /**
   * By the time the sign-in runs, the server has already accepted the new password. Each refusal
   * after that point therefore begins with 'Senha redefinida.', so that nobody goes on trying the
   * old one.
   */
  async confirmRemotePasswordReset(reset: RemotePasswordReset): Promise<SignInOutcome> {
    const problem = resetProblem(reset);
    if (problem) return refused(problem);
    const { newPassword } = reset;
    const deviceId = reset.deviceId.trim();
    const request = { token: reset.token.trim(), newPassword, deviceId };
    const reply = await this.deps.remoteIdentity.confirmPasswordReset(request);
    if (!reply.ok) return reply;
    // Reading the person's mail is one step. The sign-in asks for the other before anything is kept here.
    const { login } = reply.session.user;
    const eventType = 'security.auth.remote_password_reset_confirmed';
    // No code is passed, so an account with a second factor is turned down here and has to sign in
    // again with one.
    const signedIn = await this.signIn({ login, password: newPassword, deviceId }, eventType);
    if (signedIn.ok) return signedIn;
    if (!signedIn.requiresTotp) return refused(`Senha redefinida. ${signedIn.message}`);
    const next = 'Entre com a nova senha e o código do aplicativo autenticador.';
    // `refused` gives just the message; the flag is added so that the screen can ask for the code.
    return { ...refused(`Senha redefinida. ${next}`), requiresTotp: true };
  }

  private async signIn(
    request: RemoteLoginRequest,
    eventType: SecurityEvent['eventType'],
  ): Promise<SignInOutcome> {
    const reply = await this.deps.remoteIdentity.login(request);
    // Passed on unchanged, so a `requiresTotp` from the server reaches the caller.
    if (!reply.ok) return reply;
    const admitted = await this.admit(reply, request.password, eventType);
    return admitted.ok ? this.deps.authService.rotateSession(admitted.user) : admitted;
  }

  /** Ties the device to the account's clinic and keeps the account for sign-ins without a network. */
  private async admit(
    reply: RemoteSignIn,
    password: string,
    eventType: SecurityEvent['eventType'],
  ): Promise<Outcome<{ user: User }>> {
    const { binding, offlineAccounts, accounts } = this.deps;
    const bound = await binding.bind({
      reply,
      password,
      // Handed over as a function, because the binding determines whether and when the account is
      // written, and whether this is the device's first clinic.
      keepAccount: (isFirstClinic) =>
        offlineAccounts.seedRemoteUserForOfflineLogin(reply, password, isFirstClinic),
    });
    if (!bound.ok) {
      // `blocked` is set when a switch was held back; other refusals leave no event here.
      if (bound.blocked) await this.recordBlockedSwitch(reply, bound.blocked);
      return refused(bound.message);
    }
    const { tenantId, tenantSlug, bootstrapExpiresAt } = reply.session;
    const { user, deviceAuthProvisioned, wipedTenantId } = bound;
    const event = { entityId: user.id, actor: actorOf(user) };
    // Null means that nothing was wiped. After a switch two events are recorded, first the wipe
    // and then the sign-in itself, both in the name of the user who came in.
    if (wipedTenantId !== null) {
      await accounts.record({
        ...event,
        eventType: 'security.auth.tenant_switch_wiped_local_data',
        payload: { previousTenantId: wipedTenantId, incomingTenantId: tenantId },
      });
    }
    const payload = { tenantSlug, tenantId, bootstrapExpiresAt, deviceAuthProvisioned };
    await accounts.record({ ...event, eventType, payload });
    return { ok: true, user };
  }

  /**
   * No account was kept for the person, so the actor is 'system' with the login from the server's
   * reply, and the event hangs on the clinic that stays.
   */
  private async recordBlockedSwitch({ session }: RemoteSignIn, blocked: BlockedSwitch): Promise<void> {
    const { previousTenantId, pendingCount } = blocked;
    await this.deps.accounts.record({
      eventType: 'security.auth.tenant_switch_blocked',
      entityId: previousTenantId,
      actor: { id: 'system', login: normalizeLogin(session.user.login) },
      payload: {
        previousTenantId,
        incomingTenantId: session.tenantId,
        pendingOutboxCount: pendingCount,
      },
    });
  }
}

/**
 * Gives the first problem in the order of the checks, or null when the form can be sent.
 */
function registrationProblem(registration: RemoteMasterRegistration): string | null {
  if (!registration.tenantSlug.trim()) return 'Informe o código da conta/cliente.';
  if (!registration.tenantName.trim()) return 'Informe o nome da conta/cliente.';
  if (!normalizeLogin(registration.login)) return 'Login obrigatório.';
  return passwordProblem(registration.password);
}

function resetProblem({ token, newPassword, deviceId }: RemotePasswordReset): string | null {
  if (!token.trim()) return 'Token de recuperação obrigatório.';
  // A problem with the password is named before a missing device.
  return passwordProblem(newPassword) ?? (deviceId.trim() ? null : 'Dispositivo obrigatório.');
}

/** Who registers a clinic is its master, whether or not the server names the role. */
function asMaster(reply: RemoteSignIn): RemoteSignIn {
  const { user } = reply.session;
  // Roles named by the server stand. Only an empty list becomes `['system_master']`, in a copy
  // that leaves the reply as it came.
  if (user.roleCodes.length > 0) return reply;
  return { ...reply, session: { ...reply.session, user: { ...user, roleCodes: ['system_master'] } } };
}
