import { clearDeviceKey, isDeviceKeyOf } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';

export interface DismissedDeviceDependencies {
  stores: Pick<Stores, 'users' | 'authSessions'>;
  /** Changes and files that a later sync would still send. */
  countWaiting: () => Promise<number>;
}

/** The phone of somebody who was dismissed would go on receiving the clinic's data at each start. */
export class DismissedDevice {
  private readonly deps: DismissedDeviceDependencies;

  constructor(deps: DismissedDeviceDependencies) {
    this.deps = deps;
  }

  /** Call it at the end of a sync cycle: the person's last visits still go out with the key. */
  async forgetKey(): Promise<void> {
    const { stores, countWaiting } = this.deps;
    const users = await stores.users.list();
    const owner = users.find(({ id }) => isDeviceKeyOf(id));
    if (!owner || owner.isActive || (await countWaiting()) > 0) return;
    // On a shared device somebody else may be at work with it. The dismissed person's own session is over, though it
    // lies there until the next start.
    const session = await stores.authSessions.readCurrentSession();
    if (!users.some(({ id, isActive }) => id === session?.userId && isActive)) clearDeviceKey();
  }
}
