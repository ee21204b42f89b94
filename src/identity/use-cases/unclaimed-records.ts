import { getStoredTenantId } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';
import { can } from '../model/permission-checks.ts';
import { selectSignInUser } from '../model/sign-in.ts';
import { normalizeLogin } from '../model/user.ts';
import type { PasswordCheck } from './password-check.ts';
import type { PermissionService } from './permission-service.ts';

export interface UnclaimedRecordsDependencies {
  users: Stores['users'];
  passwords: PasswordCheck;
  permissions: PermissionService;
  countBusinessRecords: () => Promise<number>;
}

/** Whoever wants to take the device to a clinic; a clinic that is yet to be created has given no id. */
export interface Claim {
  id?: string;
  login: string;
  password: string;
}

const REFUSAL =
  'Este aparelho guarda dados que ainda não pertencem a nenhuma conta na nuvem. Só o usuário master deste aparelho pode levá-los para uma, com o mesmo login e a mesma senha.';

/**
 * The records of a device that has worked without a clinic so far. With a clinic of their own anybody could
 * open them, so they go along only with somebody who may hand out roles here.
 */
export class UnclaimedRecords {
  private readonly deps: UnclaimedRecordsDependencies;

  constructor(deps: UnclaimedRecordsDependencies) {
    this.deps = deps;
  }

  async refusalOf(claim: Claim): Promise<string | null> {
    const { users, countBusinessRecords } = this.deps;
    if (getStoredTenantId() !== null) return null;
    const owners = (await users.listActive()).filter(({ passwordHash }) => passwordHash);
    if (owners.length === 0 || owners.some(({ id }) => id === claim.id)) return null;
    if ((await countBusinessRecords()) === 0 || (await this.isOwner(claim))) return null;
    return REFUSAL;
  }

  private async isOwner({ login, password }: Claim): Promise<boolean> {
    const { users, passwords, permissions } = this.deps;
    const user = selectSignInUser(await users.listByLoginNormalized(normalizeLogin(login)));
    if (!user) return false;
    const verdict = await passwords.check(user, password);
    if (!verdict.ok) {
      if (!verdict.isLocked) await passwords.countFailure(user, 'security.auth.login_failed');
      return false;
    }
    const { permissionCodes } = await permissions.resolveAuthorizationForUser(user);
    return can({ permissions: permissionCodes }, 'usuarios.user.assign-role');
  }
}
