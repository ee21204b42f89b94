import { getOrCreateDeviceId, getStoredTenantId, hasLocalDeviceKey } from '@/platform/device-values.ts';
import { readPlatformOnline } from '@/platform/network-status.ts';
import type { RemoteIdentity } from '@/sync/model/remote-identity.ts';
import type { ClinicBinding } from './clinic-binding.ts';

export interface DeviceProvisioningDependencies {
  remoteIdentity: RemoteIdentity;
  binding: ClinicBinding;
}

/** Gets the device its key for the clinic's server once somebody has signed in without it. */
export class DeviceProvisioning {
  private readonly deps: DeviceProvisioningDependencies;

  constructor(deps: DeviceProvisioningDependencies) {
    this.deps = deps;
  }

  /** Whether the device can sync now. Never fails: the person is signed in either way. */
  async ensureSyncDeviceAuthForLocalLogin(
    login: string,
    password: string,
    totpCode: string,
  ): Promise<boolean> {
    if (hasLocalDeviceKey() && getStoredTenantId() !== null) return true;
    if (!readPlatformOnline()) return false;
    const deviceId = getOrCreateDeviceId();
    const code = totpCode.trim() && { totpCode };
    const reply = await this.deps.remoteIdentity.login({ login: login.trim(), password, deviceId, ...code });
    return reply.ok && this.deps.binding.bindWithoutSwitch(reply);
  }
}
