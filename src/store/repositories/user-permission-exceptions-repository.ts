/*
 * Stores the exceptions to permissions that single users have. For one user, rows that cannot be
 * normalized are dropped; the inherited list() keeps them with a substitute permission.
 */
import {
  normalizeUserPermissionExceptionRow,
  SUBSTITUTE_PERMISSION_CODE,
  type UserPermissionException,
} from '@/identity/model/permission-rows.ts';
import { asWritten } from '../mappers.ts';
import { TableRepository } from './table-repository.ts';

export class UserPermissionExceptionsRepository extends TableRepository<'userPermissionExceptions'> {
  constructor() {
    super('userPermissionExceptions', readOrSubstitute);
  }

  /** Rows with permissions that this version doesn't know are left out. */
  async listByUser(userId: string): Promise<UserPermissionException[]> {
    const rows = await this.table.where('userId').equals(userId).toArray();
    return rows.map(normalizeUserPermissionExceptionRow).filter((row) => row !== null);
  }
}

/**
 * Exchanges only the permission code of a row that cannot be normalized; its user, effect and
 * other fields stay as they were stored.
 */
function readOrSubstitute(row: unknown): UserPermissionException {
  const exception = asWritten<UserPermissionException>(row);
  return (
    normalizeUserPermissionExceptionRow(exception) ?? {
      ...exception,
      permissionCode: SUBSTITUTE_PERMISSION_CODE,
    }
  );
}
