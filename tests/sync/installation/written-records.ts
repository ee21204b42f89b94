import type { FoundationContainer } from '@/container/foundation-container.ts';
import { createId } from '@/lib/ids.ts';
import { buildRecordChange, keyedByVersion } from '@/patients/model/record-change.ts';
import type { StoreName } from '@/store/tables.ts';
import { transactionOver } from '@/store/transactions.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxEnqueueInput } from '@/sync/model/outbox.ts';
import { OutboxService } from '@/sync/use-cases/outbox-service.ts';
import { editOf, type Work } from './work.ts';

interface StoredRecord {
  id: string;
  updatedAt: string;
}

interface WrittenKind<Entity extends StoredRecord> {
  /** Of the table, and of its changes in the outbox. */
  name: StoreName;
  store: {
    list(): Promise<Entity[]>;
    getById(id: string): Promise<Entity | undefined>;
    upsert(entity: Entity): Promise<void>;
  };
  /** Asked before the transaction opens: files lie in a database of their own. */
  prepareChange(id: string, text: string, variety: number): Promise<(stored: Entity | undefined) => Entity>;
  readText(record: Entity): string;
  /** Its changes name the server's version that they were made on. */
  isBased?: boolean;
  /** Written once and never edited. */
  isFinal?: boolean;
}

/** For kinds whose screens store the record and queue its change in one transaction. */
export function workOnRecords<Entity extends StoredRecord>(
  { outbox, syncRecords }: Pick<FoundationContainer, 'outbox' | 'syncRecords'>,
  { name, store, prepareChange, readText, isBased = false, isFinal = false }: WrittenKind<Entity>,
): Work {
  const queue = new OutboxService(outbox);
  const transaction = transactionOver(name, 'outbox', 'syncRecords');
  const noted = (record: Entity) => ({ ...record, notes: readText(record) });
  return {
    listIds: async () => (isFinal ? [] : (await store.list()).map(({ id }) => id)),
    async save(id, text, variety) {
      const recordId = id ?? createId(name);
      const change = await prepareChange(recordId, text, variety);
      return transaction.run(async () => {
        const before = await store.getById(recordId);
        const after = { ...change(before), updatedAt: timeOfEdit(before) };
        await store.upsert(after);
        const synced = isBased ? await syncRecords.getByEntity(name, recordId) : undefined;
        const event = buildRecordChange(name, 'upsert', after, synced?.remoteRevision);
        await queue.enqueue(variety < 0.3 ? asClosingEvent(event) : keyedByVersion(event, after));
        return editOf(before && noted(before), noted(after));
      });
    },
    async delete(id) {
      return transaction.run(async () => {
        const before = await store.getById(id);
        if (!before) return null;
        const updatedAt = timeOfEdit(before);
        const after = { ...before, updatedAt, deletedAt: updatedAt };
        await store.upsert(after);
        // Deletions carry no more than this.
        const sent = { id, updatedAt, deletedAt: updatedAt };
        await queue.enqueue(keyedByVersion(buildRecordChange(name, 'delete', sent), sent));
        return editOf(noted(before), noted(after));
      });
    },
  };
}

/** For records with a field for notes. */
export function workOnNotes<Entity extends StoredRecord & { notes: string }>(
  container: FoundationContainer,
  name: StoreName,
  store: WrittenKind<Entity>['store'],
  create: (known: { id: string }) => Entity,
  options: Partial<WrittenKind<Entity>> = {},
): Work {
  return workOnRecords(container, {
    name,
    store,
    readText: ({ notes }) => notes,
    prepareChange: async (id, notes) => (stored) => ({ ...(stored ?? create({ id })), notes }),
    ...options,
  });
}

/** What closes an encounter queues its records under keys of their own and names no version. */
function asClosingEvent({
  type,
  aggregateType,
  aggregateId,
  payload,
}: OutboxEnqueueInput): OutboxEnqueueInput {
  const { record } = payload ?? {};
  return { type, aggregateType, aggregateId, eventType: 'update', payload: { record } };
}
