import { aClient } from '@tests/support/records.ts';
import {
  clientsRepository,
  outboxRepository,
  syncConflictStore,
  syncRecordsRepository,
} from '@/container/index.ts';
import { normalizeEnqueueInput } from '@/sync/model/outbox-change.ts';
import { createItem, holdItem } from '@/sync/model/outbox-transitions.ts';

export interface HeldEdit {
  name: string;
  phone: string;
  phoneOnServer: string;
  /** What the change was sent as. */
  aggregateType?: string;
}

/** Leaves a client's edit as the push does when another device was faster; gives the client's id. */
export async function holdClientEdit(edit: HeldEdit): Promise<string> {
  const { name, phone, phoneOnServer, aggregateType = 'clients' } = edit;
  const client = aClient({ name, phone });
  const { id: aggregateId, updatedAt } = client;
  await clientsRepository.upsert(client);
  const change = normalizeEnqueueInput({
    type: `sync.${aggregateType}.upsert`,
    aggregateType,
    aggregateId,
    payload: { record: client },
  });
  await outboxRepository.put(holdItem(createItem(change, updatedAt), 'Versão antiga.', '7', updatedAt));
  await syncRecordsRepository.save({
    id: `${aggregateType}:${aggregateId}`,
    entityName: aggregateType,
    entityId: aggregateId,
    syncStatus: 'conflict',
    failureKind: 'conflict',
    updatedAt,
  });
  await syncConflictStore.record({
    aggregateType,
    aggregateId,
    localRecord: { ...client },
    remoteRecord: { ...client, phone: phoneOnServer, updatedAt: new Date().toISOString() },
    remoteRevision: '7',
  });
  return aggregateId;
}

/** What this device holds of a client, and how its changes stand. */
export async function readClientAndChanges(id: string) {
  const client = await clientsRepository.getById(id);
  const changes = await outboxRepository.listByAggregateId(id);
  return { phone: client?.phone, changes: changes.map(({ status }) => status) };
}
