/*
 * Builds the admin use cases over the stores of a test clinic, with a current user that is always
 * null. The string storage is stubbed first, then the clinic is opened, and the first window is
 * built on both. Callers get that window's members directly, and `openWindow` for further ones
 * that share the stores.
 */
import { onTestFinished, vi } from 'vitest';
import { buildAdminUseCases } from '@/admin/container.ts';
import { buildSyncedAdminRecords, listAdminSyncedEntities } from '@/admin/synced.ts';
import { DeviceRelease } from '@/identity/use-cases/device-release.ts';
import { PersistedValues } from '@/store/persisted-values.ts';
import { stubStringStorage } from './string-storage.ts';
import { openTestClinic } from './test-clinic.ts';

/** The clinic's own data on a device that nobody has signed in to. */
export async function openAdminDevice() {
  // Registered before anything is stubbed, so the globals come back even if opening the clinic
  // fails.
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  const texts = stubStringStorage();
  const stores = await openTestClinic();
  /** One more window over the same database. */
  const openWindow = () => {
    const values = new PersistedValues(stores);
    const { foundation } = stores;
    const getCurrentUser = () => null;
    const synced = buildSyncedAdminRecords(foundation, { values, getCurrentUser });
    const admin = buildAdminUseCases(foundation, {
      ...synced,
      getCurrentUser,
      countPendingChanges: async () => 0,
      stopRunningCycles: async () => {},
      kindNames: stores.kindNames,
      deviceRelease: new DeviceRelease(stores.appStateKV),
    });
    return { values, ...synced, ...admin };
  };
  const window = openWindow();
  return {
    ...window,
    stores,
    texts,
    openWindow,
    async pull(aggregateType: string, record: object): Promise<void> {
      const entities = listAdminSyncedEntities(stores.foundation, window);
      // A type that no entity lists finds nothing, and the pull then ends without storing or
      // throwing.
      const entity = entities.find(({ pulledAs }) => pulledAs.includes(aggregateType));
      await entity?.storePulled([{ ...record }]);
    },
  };
}
