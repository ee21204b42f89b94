import { isNonBlankText, storedFields } from '@/lib/values.ts';
import {
  clearDeviceKey,
  DEVICE_KEY_STORAGE_KEY,
  getStoredTenantId,
  readLocalDeviceKey,
  setStoredTenantId,
  TENANT_ID_STORAGE_KEY,
} from '@/platform/device-values.ts';
import { removePersistentString, writePersistentString } from '@/platform/string-store.ts';
import type { Stores } from '@/store/types.ts';

const RELEASED_DEVICE_KEY = 'device:released';

interface ReleasedDevice {
  deviceKey: string | null;
  tenantId: string | null;
}

/** For an installation that starts anew: what an earlier clinic left here must not open that clinic. */
export function releaseDevice(): void {
  clearDeviceKey();
  removePersistentString(TENANT_ID_STORAGE_KEY);
}

/**
 * Unties the device from its clinic just before another's records replace all rows. What tied it waits in one of these
 * rows: where that is still there, the old records are, too, even if the page was closed in between.
 */
export class DeviceRelease {
  private readonly values: Pick<Stores['appStateKV'], 'get' | 'put' | 'remove'>;

  constructor(values: DeviceRelease['values']) {
    this.values = values;
  }

  async begin(): Promise<void> {
    const released: ReleasedDevice = { deviceKey: readLocalDeviceKey(), tenantId: getStoredTenantId() };
    await this.values.put(RELEASED_DEVICE_KEY, released);
    releaseDevice();
  }

  /** Ties the device again, unless the other clinic's records are here. */
  async undo(): Promise<void> {
    const released = await this.values.get(RELEASED_DEVICE_KEY);
    if (released === null) return;
    const { deviceKey, tenantId } = storedFields<ReleasedDevice>(released);
    if (isNonBlankText(deviceKey)) writePersistentString(DEVICE_KEY_STORAGE_KEY, deviceKey);
    if (isNonBlankText(tenantId)) setStoredTenantId(tenantId);
    await this.values.remove(RELEASED_DEVICE_KEY);
  }
}
