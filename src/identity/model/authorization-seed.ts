import { createRolePermission, type RolePermission, type SecurityRole } from './permission-rows.ts';
import { ROLE_PERMISSION_SETS, SYSTEM_ROLES } from './permissions.ts';

/** The built-in roles over what is stored: what a role says and means is the program's, not the database's. */
export function seedRoles(stored: readonly SecurityRole[], now: string): SecurityRole[] {
  const storedByCode = new Map(stored.map((role) => [role.code, role]));
  return SYSTEM_ROLES.map((role) => {
    const known = storedByCode.get(role.code);
    return {
      ...known,
      ...role,
      id: known?.id ?? role.id,
      createdAt: known?.createdAt ?? now,
      updatedAt: now,
    };
  });
}

/** The pairs of the built-in roles that the table lacks, those removed in the role matrix included. */
export function missingRolePermissions(stored: readonly RolePermission[], now: string): RolePermission[] {
  const known = new Set(stored.map(({ roleCode, permissionCode }) => `${roleCode}:${permissionCode}`));
  return Object.entries(ROLE_PERMISSION_SETS).flatMap(([roleCode, permissionCodes]) =>
    permissionCodes
      .filter((permissionCode) => !known.has(`${roleCode}:${permissionCode}`))
      .map((permissionCode) => createRolePermission(roleCode, permissionCode, now)),
  );
}
