/*
 * Describes the stored rows for roles, permissions, their pairings, assignments and exceptions,
 * and makes or repairs them. Two functions create rows from the catalog or a pair of codes. The
 * normalizers handle rows whose codes may be unknown here: roles and permissions get a substitute
 * code, while rows that give or take rights become null, because a substitute would turn them into
 * a different right.
 */
import { createId } from '@/lib/ids.ts';
import {
  isKnownPermissionCode,
  type PermissionCode,
  type PermissionDefinition,
} from './permission-catalog.ts';
import { isKnownRoleCode, type SystemRoleCode } from './permissions.ts';

export interface SecurityRole {
  id: string;
  code: SystemRoleCode;
  name: string;
  description: string;
  isSystem: boolean;
  isActive: boolean;
  /** Higher comes first in lists. */
  priority: number;
  createdAt: string;
  updatedAt: string;
}

export interface PermissionRecord {
  id: string;
  code: PermissionCode;
  moduleKey: string;
  resourceKey: string;
  actionKey: string;
  description: string;
  scopeType: 'global';
  dependencies: PermissionCode[];
  isCritical: boolean;
  requiresReauth: boolean;
  isActive: boolean;
  createdAt: string;
  updatedAt: string;
}

/**
 * A pair can only allow. Taking a right away is left to a UserPermissionException with the effect
 * 'deny'.
 */
export interface RolePermission {
  id: string;
  roleCode: string;
  permissionCode: string;
  effect: 'allow';
  createdAt: string;
}

/**
 * While one of these is in force, resolveAuthorization ignores the roles on the user record.
 */
export interface UserRoleAssignment {
  id: string;
  userId: string;
  roleCode: string;
  validFrom: string;
  /** Null: until somebody ends it. */
  validUntil: string | null;
  assignedBy: string;
  reason: string;
  createdAt: string;
  updatedAt: string;
}

/** Gives one user a permission that the roles lack, or takes one away. */
export interface UserPermissionException {
  id: string;
  userId: string;
  permissionCode: string;
  effect: 'allow' | 'deny';
  validFrom: string;
  validUntil: string | null;
  reason: string;
  grantedBy: string;
  /**
   * Decides between exceptions for the same permission: they are applied in this order, so the
   * latest one wins.
   */
  createdAt: string;
  updatedAt: string;
}

/** What a listing shows in place of a code that this version doesn't know: the least of all rights. */
export const SUBSTITUTE_ROLE_CODE = 'leitura' satisfies SystemRoleCode;
export const SUBSTITUTE_PERMISSION_CODE = 'dashboard.panel.view' satisfies PermissionCode;

export function toPermissionRecord(definition: PermissionDefinition, now: string): PermissionRecord {
  const { code, moduleKey, resourceKey, actionKey, description, critical, requiresReauth } = definition;
  // The code doubles as the id, so the same definition gives the same id each time.
  return {
    id: code,
    code,
    moduleKey,
    resourceKey,
    actionKey,
    description,
    scopeType: 'global',
    dependencies: [],
    isCritical: critical === true,
    requiresReauth: requiresReauth === true,
    isActive: true,
    createdAt: now,
    updatedAt: now,
  };
}

export function createRolePermission(roleCode: string, permissionCode: string, now: string): RolePermission {
  return { id: createId('rp'), roleCode, permissionCode, effect: 'allow', createdAt: now };
}

/**
 * A known row comes back as the same object; otherwise a copy differs in its code alone.
 */
export function normalizeRoleRow(row: SecurityRole): SecurityRole {
  return isKnownRoleCode(row.code) ? row : { ...row, code: SUBSTITUTE_ROLE_CODE };
}

/**
 * Unknown dependencies are dropped, and a value that isn't a list becomes an empty one.
 */
export function normalizePermissionRow(row: PermissionRecord): PermissionRecord {
  return {
    ...row,
    code: isKnownPermissionCode(row.code) ? row.code : SUBSTITUTE_PERMISSION_CODE,
    scopeType: 'global',
    dependencies: Array.isArray(row.dependencies) ? row.dependencies.filter(isKnownPermissionCode) : [],
  };
}

/**
 * Both codes must be known; one unknown half discards the pair.
 */
export function normalizeRolePermissionRow(row: RolePermission): RolePermission | null {
  return isKnownRoleCode(row.roleCode) && isKnownPermissionCode(row.permissionCode) ? row : null;
}

export function normalizeUserRoleAssignmentRow(row: UserRoleAssignment): UserRoleAssignment | null {
  return isKnownRoleCode(row.roleCode) ? row : null;
}

export function normalizeUserPermissionExceptionRow(
  row: UserPermissionException,
): UserPermissionException | null {
  return isKnownPermissionCode(row.permissionCode) ? row : null;
}
