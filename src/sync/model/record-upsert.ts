import type { OutboxEnqueueInput } from './outbox.ts';

/** Sends a record whole once more, because of something that this device learned and nobody typed. */
export function buildRecordUpsert(
  entityName: string,
  record: { readonly id: string; readonly updatedAt: string },
  baseRevision?: string,
): OutboxEnqueueInput {
  const { id, updatedAt } = record;
  return {
    type: `sync.${entityName}.upsert`,
    aggregateType: entityName,
    aggregateId: id,
    eventType: 'upsert',
    dedupeKey: `${entityName}:${id}:upsert`,
    baseRevision,
    payload: { id, entityName, aggregateId: id, updatedAt, record },
  };
}
