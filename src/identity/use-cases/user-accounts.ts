/*
 * Creates and changes staff accounts, settling with the server whatever touches access before it
 * is saved here. A request is checked against the local data, the server's state is fetched, and
 * the same check runs again on what came back; only then is the account sent and the server's
 * answer stored. Changes that leave access alone skip the server's consent and are saved first,
 * then pushed. The checks refuse by throwing, and `outcomeOf` turns that into the outcome the
 * caller gets.
 */
import type { AuditActor } from '@/audit/model/event.ts';
import { refuse } from '@/lib/refusal.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import {
  changeUser,
  hasSameAccess,
  type ManagedUserChange,
  type ManagedUserCreation,
  ownAccountProblem,
  refuseBeyondOwnRoles,
  rightsForChange,
  rightsForCreation,
} from '../model/managed-user.ts';
import { createUser } from '../model/new-user.ts';
import { accepted, type Outcome, outcomeOf } from '../model/outcome.ts';
import { passwordProblem } from '../model/password-fields.ts';
import type { PermissionCode } from '../model/permission-catalog.ts';
import { type SecurityEvent, userAuditImage } from '../model/security-event.ts';
import { normalizeLogin, type User } from '../model/user.ts';
import type { AccountPublisher, PublishingTexts } from './account-publisher.ts';
import type { AccountRecords } from './account-records.ts';
import type { AuthService } from './auth-service.ts';
import type { CurrentSession } from './current-session.ts';
import { newPasswordFields } from './passwords.ts';
import type { PermissionService } from './permission-service.ts';

const USER_NOT_FOUND = 'Usuário não encontrado.';

/**
 * `refused` goes before the server's own reason, hence the space at its end. The other texts have
 * none, so there the reason stands alone.
 */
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

  createManagedUser(creation: ManagedUserCreation): Promise<Outcome> {
    return outcomeOf(async () => {
      // Checked before the refresh so that a taken login or a missing right is reported without a
      // trip to the server, and again after it, when the clinic's data or the actor's rights may
      // differ. The actor of the second check is the one recorded.
      await this.checkCreation(creation);
      await this.refresh(NEW_ACCOUNT_TEXTS);
      const actor = await this.checkCreation(creation);
      // Takes the plain password out, so that `createUser` gets only the fields derived from it.
      const { password, legacyRole, ...known } = creation;
      const user = createUser({ ...known, role: legacyRole }, await newPasswordFields(password));
      const sent = accepted(await this.deps.publisher.send(user, NEW_ACCOUNT_TEXTS, password));
      // Stores the user as the server returned it, not the one built above.
      await this.add(sent.user, actor);
      return {};
    });
  }

  updateManagedUser(change: ManagedUserChange): Promise<Outcome> {
    return outcomeOf(() => this.changeAccount(change, 'usuarios.user.update', 'security.user.updated'));
  }

  setUserActive(userId: string, isActive: boolean): Promise<Outcome> {
    const eventType = isActive ? 'security.user.activated' : 'security.user.deactivated';
    const change = { userId, isActive };
    return outcomeOf(() => this.changeAccount(change, 'usuarios.user.activate', eventType, { isActive }));
  }

  /**
   * Takes one of three ways: unchanged access is saved and then pushed; an account the server
   * doesn't list is saved here alone, unless it gets a password; the rest is sent first and saved
   * once accepted.
   */
  private async changeAccount(
    change: ManagedUserChange,
    right: PermissionCode,
    eventType: SecurityEvent['eventType'],
    payload?: PlainObject,
  ): Promise<object> {
    const { accounts, publisher } = this.deps;
    const { userId } = change;
    // Blank means that no new password was typed. A real one is kept with its outer spaces: " nova
    // senha " stays as it is.
    const password = change.password?.trim() ? change.password : undefined;
    // Applies the change again to the user that `accounts.change` hands over, instead of writing
    // the one planned earlier. `more` comes last and so wins.
    const save = (actor: AuditActor, more?: Partial<User>) =>
      accounts.change(
        userId,
        (user) => ({ ...changeUser(user, change), ...more }),
        describeChange(eventType, actor, payload),
      );

    const planned = await this.checkChange(change, right);
    if (!password && hasSameAccess(planned.before, planned.after)) {
      await save(planned.actor);
      await publisher.pushManagedUserIdentity(userId);
      return {};
    }
    const texts = password ? PASSWORD_TEXTS : ACCESS_TEXTS;
    const { listedIds } = await this.refresh(texts);
    const checked = await this.checkChange(change, right);
    if (!password && !listedIds.has(userId)) {
      // From before the clinic had a server, which would get an account that nobody can open.
      await save(checked.actor);
      return {};
    }
    // Stays undefined without a new password, and spreading undefined adds no fields, so the
    // stored password remains.
    const passwordFields = password && (await newPasswordFields(password));
    const sent = accepted(await publisher.send(checked.after, texts, password));
    // Empties `unsentFields`, since the server has just taken the account, and keeps its time so
    // that both sides agree on the latest change.
    await save(checked.actor, { ...passwordFields, unsentFields: [], updatedAt: sent.user.updatedAt });
    return {};
  }

  /** The clinic may have changed the account since, or the rights of whoever changes it now. */
  private async refresh(texts: PublishingTexts): Promise<{ listedIds: ReadonlySet<string> }> {
    const refreshed = accepted(await this.deps.publisher.refresh(texts));
    // Has to follow the refresh, or the session would be validated against the old data.
    await this.deps.authService.validateSession();
    return refreshed;
  }

  private async checkCreation(creation: ManagedUserCreation): Promise<AuditActor> {
    const { session, users } = this.deps;
    const actor = session.authorize(...rightsForCreation(creation));
    const { legacyRole: role, roleCodes } = creation;
    // Reads the actor from the store, so that a demotion counts even if the session is older.
    refuseBeyondOwnRoles(await users.getById(actor.id), { role, roleCodes });
    const problem = (await this.loginProblem(creation.login)) ?? passwordProblem(creation.password);
    return problem ? refuse(problem) : actor;
  }

  private async checkChange(
    change: ManagedUserChange,
    right: PermissionCode,
  ): Promise<{ before: User; after: User; actor: AuditActor }> {
    const { users, session } = this.deps;
    // Comes before the lookup, so somebody without the right isn't told whether the account
    // exists. The rights that depend on the account follow once it is known.
    const actor = session.authorize(right);
    const before = (await users.getById(change.userId)) ?? refuse(USER_NOT_FOUND);
    session.authorize(...rightsForChange(before, change, actor.id));
    const after = changeUser(before, change);
    const { login, password } = change;
    // Holding the rights isn't enough here: an administrator who may update users still can't
    // change a master's login. A change of name skips this.
    if (password?.trim() || !hasSameAccess(before, after)) {
      refuseBeyondOwnRoles(await users.getById(actor.id), before, after);
    }
    // The first problem found is the one reported. An undefined login means unchanged and isn't
    // checked, while an empty one is refused as missing.
    const problem =
      (login === undefined ? null : await this.loginProblem(login, before.id)) ??
      (before.id === session.user?.id ? ownAccountProblem(before, after) : null) ??
      (password?.trim() ? passwordProblem(password) : null);
    return problem ? refuse(problem) : { before, after, actor };
  }

  private async add(user: User, actor: AuditActor): Promise<void> {
    const { accounts, permissions, transaction } = this.deps;
    const { roleCodes } = user;
    // One transaction, so that no account is left with only some of its roles if an assignment
    // fails.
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

  /**
   * At creation there is no `ownId`, so any match is a conflict. In a change the account's own
   * entry doesn't count, which lets a form be saved with its login untouched.
   */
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
  // Takes the user after the change first and the one before it second.
  return (after, before) => ({
    eventType,
    entityId: after.id,
    actor,
    payload,
    before: userAuditImage(before),
    after: userAuditImage(after),
  });
}
