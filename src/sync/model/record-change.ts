import type { OutboxEnqueueInput } from './outbox.ts';
import { buildRecordUpsert } from './record-upsert.ts';

interface ChangedRecord {
  readonly id: string;
  readonly updatedAt: string;
}

/** A change that somebody made to a record, as the clinic's server takes it: always with the whole record. */
export function buildRecordChange(
  entityName: string,
  operation: 'create' | 'upsert' | 'delete',
  record: ChangedRecord,
  baseRevision?: string,
): OutboxEnqueueInput {
  return {
    ...buildRecordUpsert(entityName, record, baseRevision),
    type: `sync.${entityName}.${operation}`,
    eventType: operation,
    dedupeKey: `${entityName}:${record.id}:${operation}`,
  };
}

/** The server answers a repeated key as before: the same version sent twice counts once. */
export function keyedByVersion(change: OutboxEnqueueInput, { updatedAt }: ChangedRecord): OutboxEnqueueInput {
  return { ...change, idempotencyKey: `${change.dedupeKey}:${updatedAt}` };
}
