import { clearDeviceKey, isDeviceKeyOf } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';

export interface DismissedDeviceDependencies {
  stores: Pick<Stores, 'users' | 'authSessions'>;
  /** Changes and files that a later sync would still send. */
  countWaiting: () => Promise<number>;
}

const SIGN_IN_FOR_NEWS = 'Para continuar recebendo alterações, saia e entre de novo com internet.';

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
    if (!owner || owner.isActive) return;
    // The dismissed person's own session is over, though it lies there until the next start.
    const session = await stores.authSessions.readCurrentSession();
    const isColleagueAtWork = users.some(({ id, isActive }) => id === session?.userId && isActive);
    // The server still takes what they change on the shared device, but sends nothing for this key.
    if (isColleagueAtWork) throw new Error(SIGN_IN_FOR_NEWS);
    if ((await countWaiting()) === 0) clearDeviceKey();
  }
}
