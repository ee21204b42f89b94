import { refuse } from '@/lib/refusal.ts';
import type { PermissionCode } from './permission-catalog.ts';
import { can, type PermissionSubject } from './permission-checks.ts';

/** Ends a use case that the user may not run. */
export function requirePermission(user: PermissionSubject | null, code: PermissionCode): void {
  if (!can(user, code)) {
    refuse(`Acesso negado: permissão "${code}" necessária.`, { code: 'ACCESS_DENIED' });
  }
}
