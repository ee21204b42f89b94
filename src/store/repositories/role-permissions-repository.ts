/*
 * Reads and replaces the permissions that roles have. A row that cannot be normalized is treated
 * in two ways: listByRoleCodes drops it, while the inherited list() shows it under substitute
 * codes, so that no row goes missing there.
 */
import {
  normalizeRolePermissionRow,
  type RolePermission,
  SUBSTITUTE_PERMISSION_CODE,
  SUBSTITUTE_ROLE_CODE,
} from '@/identity/model/permission-rows.ts';
import { asWritten } from '../mappers.ts';
import { listRowsOfAny } from '../rows-of-any.ts';
import { transactionOver } from '../transactions.ts';
import { TableRepository } from './table-repository.ts';

const rolePermissionsTransaction = transactionOver('rolePermissions');

export class RolePermissionsRepository extends TableRepository<'rolePermissions'> {
  constructor() {
    super('rolePermissions', readOrSubstitute);
  }

  /** Rows with codes that this version doesn't know are left out. */
  async listByRoleCodes(roleCodes: readonly string[]): Promise<RolePermission[]> {
    const rows = await listRowsOfAny(this.table, 'roleCode', roleCodes);
    return rows.map(normalizeRolePermissionRow).filter((row) => row !== null);
  }

  /**
   * Deleting and writing share one transaction, so a failed write brings the old rows back. An
   * empty list leaves the role without permissions.
   */
  async replaceRolePermissions(roleCode: string, rows: readonly RolePermission[]): Promise<void> {
    await rolePermissionsTransaction.run(async () => {
      await this.table.where('roleCode').equals(roleCode).delete();
      await this.bulkUpsert(rows);
    });
  }
}

/**
 * Only id and createdAt survive from a row that cannot be normalized; both codes and the effect
 * are replaced.
 */
function readOrSubstitute(row: unknown): RolePermission {
  const permission = asWritten<RolePermission>(row);
  return (
    normalizeRolePermissionRow(permission) ?? {
      id: permission.id,
      roleCode: SUBSTITUTE_ROLE_CODE,
      permissionCode: SUBSTITUTE_PERMISSION_CODE,
      effect: 'allow',
      createdAt: permission.createdAt,
    }
  );
}
