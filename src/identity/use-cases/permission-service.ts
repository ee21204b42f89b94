/*
 * Keeps the stored roles, role permissions, assignments and personal exceptions, and gathers one
 * user's rows for `resolveAuthorization` to turn into rights. Exceptions and changes to the role
 * matrix start from the person whom `session.authorize` returns and give their result through
 * `outcomeOf`. Assignments and exceptions are written with an open end; an exception taken back is
 * given an end and stays as a row. Where a write depends on rows read just before, as in the seed
 * and in `assignRole`, both share a transaction.
 */
import { createId } from '@/lib/ids.ts';
import { refuse } from '@/lib/refusal.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { missingRolePermissions, seedRoles } from '../model/authorization-seed.ts';
import { refuseBeyondOwnRoles } from '../model/managed-user.ts';
import { type Outcome, outcomeOf } from '../model/outcome.ts';
import { PERMISSION_CATALOG, type PermissionCode } from '../model/permission-catalog.ts';
import {
  type AuthorizationResolution,
  type RoleCarrier,
  resolveAuthorization,
} from '../model/permission-checks.ts';
import {
  createRolePermission,
  type RolePermission,
  type SecurityRole,
  toPermissionRecord,
  type UserPermissionException,
  type UserRoleAssignment,
} from '../model/permission-rows.ts';
import type { User } from '../model/user.ts';
import type { AccountRecords } from './account-records.ts';
import type { CurrentSession } from './current-session.ts';

/**
 * Asked for twice in `setUserException`: of the session first, then of the stored rights.
 * `satisfies` makes a code that isn't in the catalog a type error.
 */
const MANAGE_EXCEPTIONS = 'usuarios.user.manage-exception' satisfies PermissionCode;

export interface PermissionServiceDependencies {
  stores: Pick<
    Stores,
    'users' | 'roles' | 'permissions' | 'rolePermissions' | 'userRoleAssignments' | 'userPermissionExceptions'
  >;
  session: CurrentSession;
  accounts: AccountRecords;
  transaction: TransactionRunner;
}

/**
 * What the caller decides. The id, the grantor and the dates are filled in by `setUserException`.
 */
export interface PermissionExceptionRequest
  extends Pick<UserPermissionException, 'userId' | 'effect' | 'reason'> {
  permissionCode: PermissionCode;
}

/** The stored side of the rights. Whether a user holds one is asked of `permission-checks.ts`. */
export class PermissionService {
  private readonly deps: PermissionServiceDependencies;

  constructor(deps: PermissionServiceDependencies) {
    this.deps = deps;
  }

  /** Writes the built-in roles and permissions over what the tables hold. */
  async ensureAuthorizationSeed(): Promise<void> {
    const { roles, permissions, rolePermissions } = this.deps.stores;
    const now = new Date().toISOString();
    // The rows to write are worked out from the lists read here, so reading and writing belong
    // together; a failure halfway must not leave roles without their permissions.
    await this.deps.transaction.run(async () => {
      await roles.bulkUpsert(seedRoles(await roles.list(), now));
      await permissions.bulkUpsert(PERMISSION_CATALOG.map((each) => toPermissionRecord(each, now)));
      await rolePermissions.bulkUpsert(missingRolePermissions(await rolePermissions.list(), now));
    });
  }

  /** For a bare id only what was assigned to it counts; without assignments that is a reader's rights. */
  async resolveAuthorizationForUser(
    user: string | (RoleCarrier & { id: string }),
  ): Promise<AuthorizationResolution> {
    const isId = typeof user === 'string';
    const id = isId ? user : user.id;
    const [assignments, exceptions] = await Promise.all([
      this.listRoleAssignments(id),
      this.listUserExceptions(id),
    ]);
    // With null in place of the account, no role that the account itself carries can count.
    return resolveAuthorization(isId ? null : user, assignments, exceptions);
  }

  async listSecurityRoles(): Promise<SecurityRole[]> {
    const stored = await this.deps.stores.roles.list();
    // The order decides which duplicate survives, since `dedupeByCode` keeps the first. Of two
    // rows with one code, priority 10 beats priority 5 even if the latter was changed later; the
    // date counts only between equal priorities.
    return dedupeByCode(stored.sort((a, b) => b.priority - a.priority || byLatestChange(a, b)));
  }

  listRolePermissions(roleCode: string): Promise<RolePermission[]> {
    return this.deps.stores.rolePermissions.listByRoleCodes([roleCode]);
  }

  listRoleAssignments(userId: string): Promise<UserRoleAssignment[]> {
    return this.deps.stores.userRoleAssignments.listByUser(userId);
  }

  listUserExceptions(userId: string): Promise<UserPermissionException[]> {
    return this.deps.stores.userPermissionExceptions.listByUser(userId);
  }

  /**
   * Does nothing if the user already holds the role without an end. `assignedBy` is stored as
   * given, without a question to the session.
   */
  async assignRole(userId: string, roleCode: string, assignedBy: string, reason: string): Promise<void> {
    const { userRoleAssignments } = this.deps.stores;
    await this.deps.transaction.run(async () => {
      const assignments = await this.listRoleAssignments(userId);
      // An assignment that has any end date doesn't count, even one still running, and a new open
      // one is added beside it. Outside the transaction, two calls at once could both find nothing
      // and add the role twice.
      if (assignments.some((each) => each.roleCode === roleCode && !each.validUntil)) return;
      await userRoleAssignments.upsert({
        id: createId('ura'),
        userId,
        roleCode,
        assignedBy,
        reason,
        ...validFromNow(),
      });
    });
  }

  /** Gives the user one right more or one less, whatever the roles say. The latest exception decides. */
  setUserException(request: PermissionExceptionRequest): Promise<Outcome> {
    return outcomeOf(async () => {
      const { session, stores } = this.deps;
      const actor = session.authorize(MANAGE_EXCEPTIONS);
      const { userId, permissionCode, effect } = request;
      // Read from the store and not taken from the session, so that the checks below see the
      // account as it stands now. It is undefined if the account is gone.
      const self = await stores.users.getById(actor.id);
      // For one's own account this is skipped: the branches below leave only a new denial or the
      // end of an old one.
      if (userId !== actor.id) await this.refuseOnceDemoted(self);
      if (effect === 'deny') {
        refuseBeyondOwnRoles(self, await stores.users.getById(userId));
      } else if (userId === actor.id) {
        // Ends here without writing an exception: the right comes back because the denial ends,
        // not because an allowance was added.
        await this.takeBackOwnDenial(userId, permissionCode);
        return {};
      }
      // A fresh id adds a row and leaves earlier exceptions in place. The grantor and the dates
      // come after the spread, so nothing carried along in the request can replace them.
      await stores.userPermissionExceptions.upsert({
        id: createId('upex'),
        ...request,
        grantedBy: actor.id,
        ...validFromNow(),
      });
      return {};
    });
  }

  /** A window that is still open knows nothing of it; what it gave an accomplice's account would last for good. */
  private async refuseOnceDemoted(self: User | undefined): Promise<void> {
    const { permissionCodes } = await this.resolveAuthorizationForUser(self ?? '');
    if (!permissionCodes.includes(MANAGE_EXCEPTIONS)) refuse('Permissão insuficiente.');
  }

  /** All that somebody may allow themselves: anything more would outlast a demotion. */
  private async takeBackOwnDenial(userId: string, permissionCode: PermissionCode): Promise<void> {
    const exceptions = await this.listUserExceptions(userId);
    // Only open denials that the person set on themselves match. One set by somebody else has
    // another `grantedBy`, so the list stays empty and the request is refused.
    const denials = exceptions.filter(
      ({ effect, grantedBy, validUntil, ...each }) =>
        effect === 'deny' && grantedBy === userId && !validUntil && each.permissionCode === permissionCode,
    );
    if (denials.length === 0) refuse('Ninguém pode ampliar as próprias permissões.');
    const now = new Date().toISOString();
    // The denials are closed, not deleted, so the table still shows that they once held. All of
    // them are closed together, since one left open would go on denying.
    const ended = denials.map((denial) => ({ ...denial, validUntil: now, updatedAt: now }));
    await this.deps.stores.userPermissionExceptions.bulkUpsert(ended);
  }

  /** Replaces what the role matrix shows of a role; the built-in sets go on deciding what it may do. */
  updateRolePermissions(roleCode: string, permissionCodes: readonly string[]): Promise<Outcome> {
    return outcomeOf(async () => {
      const actor = this.deps.session.authorize('perfis.role.update');
      const { stores, accounts, transaction } = this.deps;
      const now = new Date().toISOString();
      // One row for each code, all with the same time, built before the transaction opens.
      const pairs = permissionCodes.map((code) => createRolePermission(roleCode, code, now));
      const change = { roleCode, permissionCodes };
      // The new set and its security event are written together: no change to the matrix without a
      // record, and no record of a change that failed.
      await transaction.run(async () => {
        await stores.rolePermissions.replaceRolePermissions(roleCode, pairs);
        await accounts.record({
          eventType: 'security.role.permissions.updated',
          entityId: roleCode,
          actor: { id: actor.id },
          payload: change,
          after: change,
        });
      });
      return {};
    });
  }
}

/**
 * One reading of the clock for all three dates, so a new row is valid from the very moment it was
 * created. The null in `validUntil` is what `assignRole` and `takeBackOwnDenial` recognize as
 * open.
 */
function validFromNow() {
  const now = new Date().toISOString();
  return { validFrom: now, validUntil: null, createdAt: now, updatedAt: now };
}

/**
 * Newest first, hence `b` before `a`. Comparing text is enough, because dates from `toISOString`
 * sort as text in the order of time.
 */
function byLatestChange(a: { updatedAt: string }, b: { updatedAt: string }): number {
  return compareCodeUnits(b.updatedAt, a.updatedAt);
}

/**
 * A row stays if its place is the first at which its code occurs: of the codes a, b, a the third
 * finds place 0 instead of 2 and is dropped. The order of the rest is kept, so callers sort
 * beforehand.
 */
function dedupeByCode<Row extends { code: string }>(rows: readonly Row[]): Row[] {
  return rows.filter(({ code }, place) => rows.findIndex((row) => row.code === code) === place);
}
