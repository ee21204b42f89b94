/*
 * Stores which roles users have and ends a user's open assignments. Rows that cannot be normalized
 * are missing from listByUser but appear in the inherited list() with a substitute role.
 */
import {
  normalizeUserRoleAssignmentRow,
  SUBSTITUTE_ROLE_CODE,
  type UserRoleAssignment,
} from '@/identity/model/permission-rows.ts';
import { endOpenAssignments } from '@/identity/model/role-assignments.ts';
import { asWritten } from '../mappers.ts';
import { TableRepository } from './table-repository.ts';

export class UserRoleAssignmentsRepository extends TableRepository<'userRoleAssignments'> {
  constructor() {
    super('userRoleAssignments', readOrSubstitute);
  }

  /** Rows with roles that this version doesn't know are left out. */
  async listByUser(userId: string): Promise<UserRoleAssignment[]> {
    const rows = await this.table.where('userId').equals(userId).toArray();
    return rows.map(normalizeUserRoleAssignmentRow).filter((row) => row !== null);
  }

  /** After a change of the roles on the user's record. */
  async endOpenOf(userId: string): Promise<void> {
    // Works on what listByUser gives, so rows with an unknown role stay untouched. If there is
    // nothing to write, bulkUpsert leaves the table alone.
    await this.bulkUpsert(endOpenAssignments(await this.listByUser(userId)));
  }
}

function readOrSubstitute(row: unknown): UserRoleAssignment {
  const assignment = asWritten<UserRoleAssignment>(row);
  return normalizeUserRoleAssignmentRow(assignment) ?? { ...assignment, roleCode: SUBSTITUTE_ROLE_CODE };
}
