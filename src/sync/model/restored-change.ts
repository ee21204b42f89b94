import { storedFields } from '@/lib/values.ts';
import { normalizeLegacyOutboxItem } from './legacy-outbox-item.ts';
import { isMergedKind } from './merged-kinds.ts';
import type { OutboxItem } from './outbox.ts';
import { normalizeEnqueueInput } from './outbox-change.ts';
import { createItem } from './outbox-transitions.ts';

/**
 * A change that a backup held unsent, to be sent from here. The server refuses the revision "0" whenever it has the
 * record, and the two versions are merged: without it, the old one would replace what others wrote since.
 */
export function queueAnew(item: OutboxItem): OutboxItem {
  const { type, payload, aggregateType, aggregateId, eventType, dedupeKey, correlationId, createdAt } =
    normalizeLegacyOutboxItem(item);
  const change = normalizeEnqueueInput({
    ...{ type, payload, aggregateType, aggregateId, eventType, dedupeKey, correlationId },
    baseRevision: isMergedKind(aggregateType) ? '0' : undefined,
  });
  return createItem(change, createdAt);
}

export function isUnsentChange(value: unknown): value is OutboxItem {
  const item = storedFields<OutboxItem>(value);
  const isNamed = [item.type, item.aggregateType, item.aggregateId].every((name) => typeof name === 'string');
  return isNamed && typeof item.payload === 'object' && item.payload !== null;
}
