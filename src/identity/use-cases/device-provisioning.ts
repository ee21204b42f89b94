import { getOrCreateDeviceId, getStoredTenantId, hasLocalDeviceKey } from '@/platform/device-values.ts';
import { readPlatformOnline } from '@/platform/network-status.ts';
import { requestSync } from '@/platform/window-events.ts';
import type { RemoteIdentity } from '../model/remote-identity.ts';
import type { User } from '../model/user.ts';
import type { ClinicBinding } from './clinic-binding.ts';
import type { OfflineAccounts } from './offline-accounts.ts';

export interface DeviceProvisioningDependencies {
  remoteIdentity: RemoteIdentity;
  binding: ClinicBinding;
  offlineAccounts: OfflineAccounts;
}

export interface Provisioning {
  /** Who has signed in: the clinic's own account may have taken the place of one made here. */
  user: User;
  /** Whether the device can sync now. */
  deviceAuthProvisioned: boolean;
}

/** Gets the device its key for the clinic's server once somebody has signed in without it. */
export class DeviceProvisioning {
  private readonly deps: DeviceProvisioningDependencies;

  constructor(deps: DeviceProvisioningDependencies) {
    this.deps = deps;
  }

  /** Never keeps the person out: they are signed in either way. */
  async ensureSyncDeviceAuthForLocalLogin(
    user: User,
    password: string,
    totpCode: string,
  ): Promise<Provisioning> {
    if (hasLocalDeviceKey() && getStoredTenantId() !== null) return { user, deviceAuthProvisioned: true };
    const unchanged = { user, deviceAuthProvisioned: false };
    if (!readPlatformOnline()) return unchanged;
    const { remoteIdentity, binding, offlineAccounts } = this.deps;
    const deviceId = getOrCreateDeviceId();
    const code = totpCode.trim() && { totpCode };
    const reply = await remoteIdentity.login({ login: user.login.trim(), password, deviceId, ...code });
    if (!reply.ok) {
      if (reply.requiresTotp) await offlineAccounts.noteTwoStepElsewhere(user.id);
      return unchanged;
    }
    const bound = await binding.bindWithoutSwitch({
      reply,
      password,
      keepAccount: async (isFirstClinic) => {
        if (reply.session.user.id === user.id) return user;
        return offlineAccounts.seedRemoteUserForOfflineLogin(reply, password, isFirstClinic);
      },
    });
    if (!bound) return unchanged;
    // A local sign-in starts no sync.
    requestSync({ reason: 'device-provisioned' });
    return bound;
  }
}
