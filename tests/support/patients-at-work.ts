import { buildPatientsUseCases } from '@/patients/container.ts';
import { PersistedValues } from '@/store/persisted-values.ts';
import { transactionOver } from '@/store/transactions.ts';
import { SyncConflictStore } from '@/sync/use-cases/outbox/conflict-store.ts';
import { OutboxService } from '@/sync/use-cases/outbox/outbox-service.ts';
import { stubStringStorage } from './string-storage.ts';
import { openTestClinic } from './test-clinic.ts';

/** May do everything with clients and animals. */
export const EDITOR = ['clientes.record.edit', 'animais.record.edit'];

/** The module of clients and animals over an empty database. */
export async function openPatients() {
  stubStringStorage();
  const stores = await openTestClinic();
  const surroundings = { isSyncRunning: false };
  const conflicts = new SyncConflictStore({
    values: stores.appStateKV,
    transaction: transactionOver('appState'),
  });
  const useCases = buildPatientsUseCases(stores.foundation, {
    agenda: stores.agenda,
    values: new PersistedValues(stores),
    conflicts,
    isSyncRunning: () => surroundings.isSyncRunning,
  });
  return {
    ...useCases,
    stores,
    conflicts,
    surroundings,
    /** Leaves a change of the record that crossed another device's and waits for the user's choice. */
    async holdConflict(aggregateType: string, record: { id: string }) {
      const { id } = record;
      const outbox = new OutboxService(stores.outbox);
      const type = `sync.${aggregateType}.upsert`;
      const item = await outbox.enqueue({ type, aggregateType, aggregateId: id, payload: { record } });
      await stores.outbox.put({ ...item, status: 'conflict' });
      const localRecord = { ...record };
      await conflicts.record({ aggregateType, aggregateId: id, localRecord, remoteRecord: localRecord });
    },
    /** What waits for the server, in the order in which it will be sent. */
    async listQueued() {
      const items = await stores.outbox.listAll();
      return items.sort((a, b) => (a.causalSequence ?? 0) - (b.causalSequence ?? 0));
    },
  };
}
