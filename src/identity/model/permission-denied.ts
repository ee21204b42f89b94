import { refuse } from '@/lib/refusal.ts';
import { can, type PermissionSubject } from './permission-checks.ts';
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

/** Ends a use case that the user may not run. */
export function refuseWithout(code: PermissionCode, user: PermissionSubject | null): void {
  if (!can(user, code)) refuse(new PermissionDeniedError(code).message);
}
