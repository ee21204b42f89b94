/*
 * Keeps the roles table: rows are written unchanged, and list() normalizes each one on reading.
 */
import { normalizeRoleRow } from '@/identity/model/permission-rows.ts';
import { asWritten } from '../mappers.ts';
import { TableRepository } from './table-repository.ts';

export class RolesRepository extends TableRepository<'roles'> {
  constructor() {
    super('roles', (row) => normalizeRoleRow(asWritten(row)));
  }
}
