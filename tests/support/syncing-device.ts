/*
 * Assembles the receiving side of synchronization over an empty test clinic. The stores, outbox
 * and unsettled rows are shared: what a test queues through `queue` lies in the same outbox that
 * `PulledChanges` is given. The kinds yield the `entities`, which serve both for applying changes
 * and for looking up names.
 */
import { setStoredTenantId } from '@/platform/device-values.ts';
import { UnsettledRows } from '@/store/pulled-rows.ts';
import { transactionOver } from '@/store/transactions.ts';
import { KindNames } from '@/sync/model/kind-names.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { SyncConflictStore } from '@/sync/use-cases/outbox/conflict-store.ts';
import { OutboxService } from '@/sync/use-cases/outbox/outbox-service.ts';
import { PulledChanges } from '@/sync/use-cases/pull/pulled-changes.ts';
import { createKinds } from '@/sync/use-cases/records/kinds.ts';
import { stubStringStorage } from './string-storage.ts';
import { openTestClinic } from './test-clinic.ts';

/** A registered device with everything that applies the server's changes. */
export async function openSyncingDevice() {
  // Storage is replaced first, so whatever the next steps keep in `localStorage` lands in this
  // test's empty one.
  stubStringStorage();
  setStoredTenantId('clinic');
  const stores = await openTestClinic();
  const outbox = new OutboxService(stores.outbox);
  const conflicts = new SyncConflictStore({
    values: stores.appStateKV,
    transaction: transactionOver('appState'),
  });
  const unsettled = new UnsettledRows(stores);
  const kinds = createKinds({ stores, outbox, transactionOver });
  const entities = Object.values(kinds).map((kind) => kind.receive());
  const changes = new PulledChanges({ entities, unsettled, outbox: stores.outbox, transactionOver });
  return {
    stores,
    outbox,
    conflicts,
    entities,
    kindNames: new KindNames(entities),
    transactionOver,
    changes,
    unsettled,
    /** Queues a change as the screens do, and gives its row the status that sending it left. */
    async queue<Queued extends { id: string }>(
      aggregateType: string,
      record: Queued,
      known: Partial<OutboxItem> = {},
    ) {
      const { id } = record;
      // Without an `eventType`, a `client` is queued as `sync.client.upsert`.
      const type = `sync.${aggregateType}.${known.eventType ?? 'upsert'}`;
      const item = await outbox.enqueue({ type, aggregateType, aggregateId: id, payload: { record } });
      const row = { ...item, ...known };
      // Written over the row just queued, because `enqueue` is not told of `known`. Overriding
      // `id` would leave two rows.
      await stores.outbox.put(row);
      return row;
    },
  };
}

/**
 * Taken from the function's result, so it follows when a member is added there.
 */
export type SyncingDevice = Awaited<ReturnType<typeof openSyncingDevice>>;
