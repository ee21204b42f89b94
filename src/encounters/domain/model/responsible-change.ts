import { can } from '@/identity/model/permission-checks.ts';
import { isOneOf } from '@/lib/values.ts';

export const RESPONSIBLE_CHANGE_PERMISSION = 'atendimentos.responsible.change';
const RESPONSIBLE_CHANGE_ROLES = ['system_master', 'administrador'] as const;

export interface ResponsibleChangeRights {
  userPermissions: readonly string[];
  actorRoleCodes: readonly string[];
  /** Whether the user proved recently who they are. */
  hasFreshReauth: boolean;
}

/** The veterinarian who answers for a visit signs its documents: not everybody may name another. */
export function canChangeResponsibleVeterinarian(rights: Partial<ResponsibleChangeRights>): boolean {
  const { userPermissions: permissions = [], actorRoleCodes = [], hasFreshReauth = false } = rights;
  return (
    hasFreshReauth &&
    can({ permissions }, RESPONSIBLE_CHANGE_PERMISSION) &&
    actorRoleCodes.some((code) => isOneOf(RESPONSIBLE_CHANGE_ROLES, code.trim()))
  );
}
