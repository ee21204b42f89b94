import { onTestFinished, vi } from 'vitest';
import { buildAdminUseCases, listAdminSyncedEntities } from '@/admin/container.ts';
import { AuditService } from '@/audit/use-cases/audit-service.ts';
import { PersistedValues } from '@/store/persisted-values.ts';
import { OutboxService } from '@/sync/use-cases/outbox-service.ts';
import { stubStringStorage } from './string-storage.ts';
import { openTestClinic } from './test-clinic.ts';

/** The clinic's own data on a device that nobody has signed in to. */
export async function openAdminDevice() {
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  const texts = stubStringStorage();
  const stores = await openTestClinic();
  /** One more window over the same database. */
  const openWindow = () => {
    const values = new PersistedValues(stores);
    const admin = buildAdminUseCases(
      {
        stores,
        createAuditService: () => new AuditService(stores.audit),
        createOutboxService: (audit) => new OutboxService(stores.outbox, audit),
      },
      { values, getCurrentUser: () => null },
    );
    return { values, ...admin };
  };
  const window = openWindow();
  return {
    ...window,
    stores,
    texts,
    openWindow,
    async pull(aggregateType: string, record: object): Promise<void> {
      const entities = listAdminSyncedEntities(window);
      const entity = entities.find(({ pulledAs }) => pulledAs.includes(aggregateType));
      await entity?.storePulled([{ ...record }]);
    },
  };
}
