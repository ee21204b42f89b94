/*
 * Keeps the permissions table: rows are written as they are given, and list() normalizes each one
 * on reading.
 */
import { normalizePermissionRow } from '@/identity/model/permission-rows.ts';
import { asWritten } from '../mappers.ts';
import { TableRepository } from './table-repository.ts';

export class PermissionsRepository extends TableRepository<'permissions'> {
  constructor() {
    super('permissions', (row) => normalizePermissionRow(asWritten(row)));
  }
}
