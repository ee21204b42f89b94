import type { AuditActor } from '@/audit/model/event.ts';
import type { PlainObject } from '@/lib/values.ts';
import { getStoredTenantId } from '@/platform/device-values.ts';
import { readPlatformOnline } from '@/platform/network-status.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import {
  changeActivity,
  changeUser,
  type ManagedUserChange,
  type ManagedUserCreation,
  ownAccountProblem,
  rightsForChange,
  rightsForCreation,
} from '../model/managed-user.ts';
import { createUser } from '../model/new-user.ts';
import { type Outcome, refuse } from '../model/outcome.ts';
import { passwordProblem } from '../model/password-fields.ts';
import { type SecurityEvent, userAuditImage } from '../model/security-event.ts';
import { normalizeLogin, type User } from '../model/user.ts';
import type { AccountPublisher } from './account-publisher.ts';
import type { AccountRecords } from './account-records.ts';
import type { CurrentSession } from './current-session.ts';
import { newPasswordFields } from './passwords.ts';
import type { PermissionService } from './permission-service.ts';

const USER_NOT_FOUND = 'Usuário não encontrado.';

export interface UserAccountsDependencies {
  users: Stores['users'];
  session: CurrentSession;
  permissions: PermissionService;
  accounts: AccountRecords;
  publisher: AccountPublisher;
  transaction: TransactionRunner;
}

/** The accounts of the clinic's staff, as an administrator manages them. */
export class UserAccounts {
  private readonly deps: UserAccountsDependencies;

  constructor(deps: UserAccountsDependencies) {
    this.deps = deps;
  }

  /** The server first: a user whom it refuses must not exist on this device alone. */
  async createManagedUser(creation: ManagedUserCreation): Promise<Outcome> {
    const granted = this.deps.session.authorize(...rightsForCreation(creation));
    if (!granted.ok) return granted;
    const problem = (await this.loginProblem(creation.login)) ?? passwordProblem(creation.password);
    if (problem) return refuse(problem);
    if (!readPlatformOnline()) {
      return refuse('Criar usuário exige conexão com o servidor. Reconecte e tente novamente.');
    }
    const { password, legacyRole, ...known } = creation;
    const user = createUser({ ...known, role: legacyRole }, await newPasswordFields(password));
    const sent = await this.deps.publisher.send(user, password);
    if (!sent.ok) return refuse(`Não foi possível criar o usuário no servidor: ${sent.message}`);
    await this.add(sent.user, granted.actor);
    return { ok: true };
  }

  async updateManagedUser(change: ManagedUserChange): Promise<Outcome> {
    const { users, session, publisher } = this.deps;
    const granted = session.authorize('usuarios.user.update');
    if (!granted.ok) return granted;
    const before = await users.getById(change.userId);
    if (!before) return refuse(USER_NOT_FOUND);
    const after = changeUser(before, change);
    const entitled = session.authorize(...rightsForChange(before, change, granted.actor.id));
    if (!entitled.ok) return entitled;
    const problem =
      (await this.loginProblem(change.login, before.id)) ?? this.ownAccountProblem(before, after);
    if (problem) return refuse(problem);
    if (change.password?.trim()) {
      return this.changeWithPassword(after, change, change.password, granted.actor);
    }
    const saved = await this.saveChange(change, granted.actor);
    if (saved) await publisher.pushManagedUserIdentity(saved);
    return { ok: true };
  }

  async setUserActive(userId: string, isActive: boolean): Promise<Outcome> {
    const { users, session, accounts, publisher } = this.deps;
    const granted = session.authorize('usuarios.user.activate');
    if (!granted.ok) return granted;
    const before = await users.getById(userId);
    if (!before) return refuse(USER_NOT_FOUND);
    const problem = this.ownAccountProblem(before, { ...before, isActive });
    if (problem) return refuse(problem);
    const eventType = isActive ? 'security.user.activated' : 'security.user.deactivated';
    const saved = await accounts.change(
      userId,
      (user) => ({ ...changeActivity(user, isActive), updatedAt: timeOfEdit(user) }),
      describeChange(eventType, granted.actor, { isActive }),
    );
    if (saved) await publisher.pushManagedUserIdentity(saved);
    return { ok: true };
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

  /** The server decides about passwords: one that it refused would open this device alone. */
  private async changeWithPassword(
    after: User,
    change: ManagedUserChange,
    password: string,
    actor: AuditActor,
  ): Promise<Outcome> {
    const problem = passwordProblem(password);
    if (problem) return refuse(problem);
    const passwordFields = await newPasswordFields(password);
    const sent = await this.sendPassword(after, password);
    if (!sent.ok) return sent;
    await this.saveChange(change, actor, { ...passwordFields, updatedAt: sent.user.updatedAt });
    return { ok: true };
  }

  private async sendPassword(user: User, password: string): Promise<Outcome<{ user: User }>> {
    // An installation that belongs to no clinic has no accounts on the server.
    if (getStoredTenantId() === null) return { ok: true, user };
    if (!readPlatformOnline()) return refuse('Alterar a senha exige conexão com o servidor.');
    return this.deps.publisher.send(user, password);
  }

  private saveChange(
    change: ManagedUserChange,
    actor: AuditActor,
    more?: Partial<User>,
  ): Promise<User | undefined> {
    return this.deps.accounts.change(
      change.userId,
      (user) => ({ ...changeUser(user, change), ...more }),
      describeChange('security.user.updated', actor),
    );
  }

  private async loginProblem(login: string, ownId?: string): Promise<string | null> {
    const loginNormalized = normalizeLogin(login);
    if (!loginNormalized) return 'Login obrigatório.';
    const users = await this.deps.users.listByLoginNormalized(loginNormalized);
    return users.some(({ id }) => id !== ownId) ? 'Já existe usuário com este login.' : null;
  }

  private ownAccountProblem(before: User, after: User): string | null {
    return before.id === this.deps.session.user?.id ? ownAccountProblem(before, after) : null;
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
