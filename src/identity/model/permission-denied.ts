import type { PermissionCode } from './permissions.ts';

/** An operation was refused because the signed-in user lacks the permission for it. */
export class PermissionDeniedError extends Error {
  readonly permissionCode: PermissionCode;

  constructor(permissionCode: PermissionCode) {
    super(`Acesso negado: permissão "${permissionCode}" necessária.`);
    this.name = 'PermissionDeniedError';
    this.permissionCode = permissionCode;
  }
}
