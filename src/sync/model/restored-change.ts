/*
 * Turns a change from a backup into a fresh outbox item: it is brought to the current shape,
 * normalised like any new change, then created anew. `isUnsentChange` tests unknown data for what
 * makes it usable as such a change.
 */
import { storedFields } from '@/lib/values.ts';
import type { KindNames } from './kind-names.ts';
import { normalizeLegacyOutboxItem } from './legacy-outbox-item.ts';
import type { OutboxItem } from './outbox.ts';
import { normalizeEnqueueInput } from './outbox-change.ts';
import { createItem } from './outbox-transitions.ts';

/** A change that a backup held unsent, to be sent from here. It knows nothing of what others wrote since. */
export function queueAnew(item: OutboxItem, kindNames: KindNames): OutboxItem {
  const { type, payload, aggregateType, aggregateId, eventType, dedupeKey, correlationId, createdAt } =
    normalizeLegacyOutboxItem(item);
  // The item's own base revision is left behind; the one used here depends on its aggregate type
  // alone.
  const change = normalizeEnqueueInput({
    ...{ type, payload, aggregateType, aggregateId, eventType, dedupeKey, correlationId },
    baseRevision: kindNames.findUnseenRevision(aggregateType),
  });
  return createItem(change, createdAt);
}

export function isUnsentChange(value: unknown): value is OutboxItem {
  const item = storedFields<OutboxItem>(value);
  const isNamed = [item.type, item.aggregateType, item.aggregateId].every((name) => typeof name === 'string');
  // `typeof null` is also 'object', hence the second test.
  return isNamed && typeof item.payload === 'object' && item.payload !== null;
}
