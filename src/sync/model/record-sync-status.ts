import { isOneOf } from '@/lib/values.ts';

/** What the screens of a record say about its way to the server. */
export const RECORD_SYNC_STATUSES = [
  'synced',
  'pending_create',
  'pending_update',
  'pending_delete',
  'sync_error',
] as const;
export type RecordSyncStatus = (typeof RECORD_SYNC_STATUSES)[number];

export function isRecordSyncStatus(value: unknown): value is RecordSyncStatus {
  return isOneOf(RECORD_SYNC_STATUSES, value);
}
