import { AuditService } from '@/audit/use-cases/audit-service.ts';
import type { Foundation } from '@/store/foundation.ts';
import { createStores } from '@/store/stores.ts';
import { OutboxService } from '@/sync/use-cases/outbox-service.ts';

export type FoundationContainer = ReturnType<typeof createFoundationContainer>;

/** Every store and every module's use cases, one line a module. Nothing here opens the database. */
export function createFoundationContainer() {
  const foundation = createFoundation();
  return {
    ...foundation.stores,
  };
}

function createFoundation(): Foundation {
  const stores = createStores();
  return {
    stores,
    createAuditService: () => new AuditService(stores.audit),
    createOutboxService: (audit) => new OutboxService(stores.outbox, audit),
  };
}

/** The application's one container; it outlives every database that is opened under it. */
export const foundationContainer = createFoundationContainer();
