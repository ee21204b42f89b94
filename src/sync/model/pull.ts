import { firstNonBlankText, isNonBlankText, isPlainObject, type PlainObject } from '@/lib/values.ts';

/** A change that another device made, or the server's copy of one of this device. */
export interface SyncPullItem {
  aggregateType: string;
  operation: 'upsert' | 'delete';
  record: PulledRecord;
}

export type PulledRecord = PlainObject & { id: string };

/** Null for what this version can't apply: it is passed over, and the pull goes on. */
export function readPulledItem(value: unknown): SyncPullItem | null {
  if (!isPlainObject(value)) return null;
  const { record, operation } = value;
  const aggregateType = value['aggregateType'] ?? value['entity'];
  if (!isNonBlankText(aggregateType) || !isPulledRecord(record)) return null;
  const isDeletion =
    typeof operation === 'string' ? operation.toLowerCase() === 'delete' : Boolean(record['deletedAt']);
  return { aggregateType, operation: isDeletion ? 'delete' : 'upsert', record };
}

function isPulledRecord(value: unknown): value is PulledRecord {
  return isPlainObject(value) && isNonBlankText(value['id']);
}

export function toSoftDeletedRecord<Deleted extends PlainObject>(record: Deleted): Deleted {
  const deletedAt = firstNonBlankText(record['deletedAt']) || new Date().toISOString();
  return { ...record, deletedAt, updatedAt: firstNonBlankText(record['updatedAt']) || deletedAt };
}
