import { compareCodeUnits } from '@/lib/sorting.ts';
import { asPlainObject, isNonBlankText } from '@/lib/values.ts';
import { createHlcState, formatHlcStamp } from '@/platform/clock.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';

/**
 * When the row's content was saved, as a stamp. Ids are random: sent by id, a deletion could reach the server
 * before the creation.
 */
export function enqueueStamp({ payload, createdAt }: OutboxItem): string {
  const stamp = asPlainObject(payload.metadata)['hlcUpdatedAt'];
  return isNonBlankText(stamp) ? stamp : formatHlcStamp(createHlcState('', Date.parse(createdAt)));
}

export function byEnqueueOrder(a: OutboxItem, b: OutboxItem): number {
  return compareCodeUnits(enqueueStamp(a), enqueueStamp(b));
}

/** False when a save reused the row after it was taken for sending. */
export function holdsSentContent(stored: OutboxItem, sent: OutboxItem): boolean {
  return stored.idempotencyKey === sent.idempotencyKey && enqueueStamp(stored) === enqueueStamp(sent);
}
