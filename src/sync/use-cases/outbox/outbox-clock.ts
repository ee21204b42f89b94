import { isPlainObject } from '@/lib/values.ts';
import type { FieldClock } from '@/platform/clock.ts';
import type { OutboxChange } from '@/sync/model/outbox-change.ts';

let outboxHlcClock: FieldClock | null = null;

/** One clock stamps the rows of all services, or they could not be put in order. */
export function setOutboxHlcClock(clock: FieldClock | null): void {
  outboxHlcClock = clock;
}

export function applyHlcStamp(change: OutboxChange): OutboxChange {
  if (outboxHlcClock === null) return change;
  const hlcUpdatedAt = outboxHlcClock.stamp();
  const { record, metadata } = change.payload;
  return {
    ...change,
    payload: {
      ...change.payload,
      metadata: { ...metadata, hlcUpdatedAt },
      ...(isPlainObject(record) && { record: { ...record, hlcUpdatedAt } }),
    },
  };
}
