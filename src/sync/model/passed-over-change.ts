import { textOr } from '@/lib/stored-values.ts';
import type { OutboxItem } from './outbox.ts';
import { readOutboxRecordUpdatedAt } from './outbox-change.ts';
import type { SyncPullItem } from './pull.ts';

/*
 * A pulled change is passed over while this device has one of its own to send: the server judges between the
 * two. But one that was sent before may have arrived, and only its answer was lost. The server then repeats that
 * answer, whatever has changed since, and would never send the newer version again.
 */

/** The waiting rows as they have to remember the change. */
export function notePassedOver(waiting: readonly OutboxItem[], passedOver: SyncPullItem): OutboxItem[] {
  return waiting.map((item) => {
    const wasSent = item.lastAttemptAt !== undefined && item.status !== 'conflict';
    return { ...item, replaced: passedOver.record, ...(wasSent && { passedOver }) };
  });
}

/** The version that stands on the server, although it has just acknowledged this change; at times it is this one. */
export function findStandingVersion({ passedOver, payload }: OutboxItem): SyncPullItem | undefined {
  const isOlder = textOr(passedOver?.record['updatedAt']) < readOutboxRecordUpdatedAt(payload);
  return isOlder ? undefined : passedOver;
}
