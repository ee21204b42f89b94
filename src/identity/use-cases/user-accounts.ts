import type { AuditActor } from '@/audit/model/event.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import {
  changeUser,
  hasSameAccess,
  type ManagedUserChange,
  type ManagedUserCreation,
  ownAccountProblem,
  rightsForChange,
  rightsForCreation,
} from '../model/managed-user.ts';
import { createUser } from '../model/new-user.ts';
import { type Outcome, refuse } from '../model/outcome.ts';
import { passwordProblem } from '../model/password-fields.ts';
import type { PermissionCode } from '../model/permissions.ts';
import { type SecurityEvent, userAuditImage } from '../model/security-event.ts';
import { normalizeLogin, type User } from '../model/user.ts';
import type { AccountPublisher, PublishingTexts } from './account-publisher.ts';
import type { AccountRecords } from './account-records.ts';
import type { AuthService } from './auth-service.ts';
import type { CurrentSession } from './current-session.ts';
import { newPasswordFields } from './passwords.ts';
import type { PermissionService } from './permission-service.ts';

const USER_NOT_FOUND = 'Usuário não encontrado.';

const NEW_ACCOUNT_TEXTS: PublishingTexts = {
  unanswered: 'Criar usuário exige conexão com o servidor. Reconecte e tente novamente.',
  refused: 'Não foi possível criar o usuário no servidor: ',
};
const PASSWORD_TEXTS: PublishingTexts = { unanswered: 'Alterar a senha exige conexão com o servidor.' };
const ACCESS_TEXTS: PublishingTexts = {
  unanswered: 'Mudar o acesso de um usuário exige internet. Conecte-se e tente de novo.',
};

export interface UserAccountsDependencies {
  users: Stores['users'];
  session: CurrentSession;
  authService: AuthService;
  permissions: PermissionService;
  accounts: AccountRecords;
  publisher: AccountPublisher;
  transaction: TransactionRunner;
}

/**
 * The accounts of the clinic's staff, as an administrator manages them. Who gets in, and what they may do, changes
 * on the server first: a device that hasn't heard of a dismissal yet must not undo it.
 */
export class UserAccounts {
  private readonly deps: UserAccountsDependencies;

  constructor(deps: UserAccountsDependencies) {
    this.deps = deps;
  }

  async createManagedUser(creation: ManagedUserCreation): Promise<Outcome> {
    const planned = await this.checkCreation(creation);
    if (!planned.ok) return planned;
    const refreshed = await this.refresh(NEW_ACCOUNT_TEXTS);
    if (!refreshed.ok) return refreshed;
    const checked = await this.checkCreation(creation);
    if (!checked.ok) return checked;
    const { password, legacyRole, ...known } = creation;
    const user = createUser({ ...known, role: legacyRole }, await newPasswordFields(password));
    const sent = await this.deps.publisher.send(user, NEW_ACCOUNT_TEXTS, password);
    if (!sent.ok) return sent;
    await this.add(sent.user, checked.actor);
    return { ok: true };
  }

  updateManagedUser(change: ManagedUserChange): Promise<Outcome> {
    return this.changeAccount(change, 'usuarios.user.update', 'security.user.updated');
  }

  setUserActive(userId: string, isActive: boolean): Promise<Outcome> {
    const eventType = isActive ? 'security.user.activated' : 'security.user.deactivated';
    return this.changeAccount({ userId, isActive }, 'usuarios.user.activate', eventType, { isActive });
  }

  private async changeAccount(
    change: ManagedUserChange,
    right: PermissionCode,
    eventType: SecurityEvent['eventType'],
    payload?: PlainObject,
  ): Promise<Outcome> {
    const { accounts, publisher } = this.deps;
    const { userId } = change;
    const password = change.password?.trim() ? change.password : undefined;
    const save = (actor: AuditActor, more?: Partial<User>) =>
      accounts.change(
        userId,
        (user) => ({ ...changeUser(user, change), ...more }),
        describeChange(eventType, actor, payload),
      );

    const planned = await this.checkChange(change, right);
    if (!planned.ok) return planned;
    if (!password && hasSameAccess(planned.before, planned.after)) {
      await save(planned.actor);
      await publisher.pushManagedUserIdentity(userId);
      return { ok: true };
    }
    const texts = password ? PASSWORD_TEXTS : ACCESS_TEXTS;
    const refreshed = await this.refresh(texts);
    if (!refreshed.ok) return refreshed;
    const checked = await this.checkChange(change, right);
    if (!checked.ok) return checked;
    if (!password && !refreshed.listedIds.has(userId)) {
      // From before the clinic had a server, which would get an account that nobody can open.
      await save(checked.actor);
      return { ok: true };
    }
    const passwordFields = password && (await newPasswordFields(password));
    const sent = await publisher.send(checked.after, texts, password);
    if (!sent.ok) return sent;
    await save(checked.actor, { ...passwordFields, updatedAt: sent.user.updatedAt });
    return { ok: true };
  }

  /** The clinic may have changed the account since, or the rights of whoever changes it now. */
  private async refresh(texts: PublishingTexts): Promise<Outcome<{ listedIds: ReadonlySet<string> }>> {
    const refreshed = await this.deps.publisher.refresh(texts);
    if (refreshed.ok) await this.deps.authService.validateSession();
    return refreshed;
  }

  private async checkCreation(creation: ManagedUserCreation): Promise<Outcome<{ actor: AuditActor }>> {
    const granted = this.deps.session.authorize(...rightsForCreation(creation));
    if (!granted.ok) return granted;
    const problem = (await this.loginProblem(creation.login)) ?? passwordProblem(creation.password);
    return problem ? refuse(problem) : granted;
  }

  private async checkChange(
    change: ManagedUserChange,
    right: PermissionCode,
  ): Promise<Outcome<{ before: User; after: User; actor: AuditActor }>> {
    const { users, session } = this.deps;
    const granted = session.authorize(right);
    if (!granted.ok) return granted;
    const before = await users.getById(change.userId);
    if (!before) return refuse(USER_NOT_FOUND);
    const entitled = session.authorize(...rightsForChange(before, change, granted.actor.id));
    if (!entitled.ok) return entitled;
    const after = changeUser(before, change);
    const { login, password } = change;
    const problem =
      (login === undefined ? null : await this.loginProblem(login, before.id)) ??
      (before.id === session.user?.id ? ownAccountProblem(before, after) : null) ??
      (password?.trim() ? passwordProblem(password) : null);
    return problem ? refuse(problem) : { ok: true, before, after, actor: granted.actor };
  }

  private async add(user: User, actor: AuditActor): Promise<void> {
    const { accounts, permissions, transaction } = this.deps;
    const { roleCodes } = user;
    await transaction.run(async () => {
      await accounts.add(user, {
        eventType: 'security.user.created',
        entityId: user.id,
        actor,
        payload: { roleCodes },
        after: userAuditImage(user),
      });
      for (const roleCode of roleCodes) {
        await permissions.assignRole(user.id, roleCode, actor.id, 'Vinculação inicial de perfil');
      }
    });
  }

  private async loginProblem(login: string, ownId?: string): Promise<string | null> {
    const loginNormalized = normalizeLogin(login);
    if (!loginNormalized) return 'Login obrigatório.';
    const users = await this.deps.users.listByLoginNormalized(loginNormalized);
    return users.some(({ id }) => id !== ownId) ? 'Já existe usuário com este login.' : null;
  }
}

function describeChange(
  eventType: SecurityEvent['eventType'],
  actor: AuditActor,
  payload: PlainObject = {},
): (after: User, before: User) => SecurityEvent {
  return (after, before) => ({
    eventType,
    entityId: after.id,
    actor,
    payload,
    before: userAuditImage(before),
    after: userAuditImage(after),
  });
}
