import type { AuthorizationResolution } from './permission-checks.ts';
import { crmvFields, type User, type UserSnapshot, userDisplayName } from './user.ts';

/** Field by field, so that no secret of the user record reaches screens, logs or audit entries. */
export function toUserSnapshot(user: User, authorization: AuthorizationResolution): UserSnapshot {
  const { signature } = user;
  return {
    id: user.id,
    fullName: userDisplayName(user),
    login: user.login,
    role: user.role,
    roleCodes: authorization.roleCodes,
    permissionSnapshot: authorization.permissionCodes,
    scopeSnapshot: authorization.scopes,
    policyVersion: authorization.policyVersion,
    ...crmvFields(user.crmvUf, user.crmvNumber, user.crmv),
    signature: signature && { mimeType: signature.mimeType, content: signature.content },
  };
}
