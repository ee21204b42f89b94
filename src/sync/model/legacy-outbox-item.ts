/*
 * Fills in the keys, the event type and the metadata that a stored row may lack, and keeps those
 * that it has. `takeItem` runs each row through this before an attempt, so complete rows pass here
 * as well.
 */
import { presentFields } from '@/lib/stored-values.ts';
import { asPlainObject, firstNonBlankText } from '@/lib/values.ts';
import { deriveCausalSequence, positiveInteger } from './causal-order.ts';
import type { OutboxItem } from './outbox.ts';
import { deriveOutboxEventType, resolvePayloadTenantId } from './outbox-change.ts';

/** Data repairs and earlier versions wrote rows without the keys that the server needs. */
export function normalizeLegacyOutboxItem(item: OutboxItem): OutboxItem {
  const { id, payload, aggregateType, aggregateId } = item;
  // Made from what the row already holds, never at random: normalizing a row again must give the
  // same `idempotencyKey`, or a second attempt would look like a new change. A row "x1" without
  // `dedupeKey` gets "legacy:x1".
  const legacyId = `legacy:${firstNonBlankText(item.dedupeKey) || id}`;
  const tenantId = resolvePayloadTenantId(payload);
  const metadata = asPlainObject(payload.metadata);
  const eventType = item.eventType || deriveOutboxEventType(item.type);
  const operation = eventType.toLowerCase().includes('delete') ? 'delete' : 'upsert';
  const causalSequence =
    positiveInteger(item.causalSequence) ?? deriveCausalSequence(item.baseRevision, payload);
  return {
    ...item,
    payload: {
      ...payload,
      metadata: {
        ...metadata,
        clientMutationId: firstNonBlankText(metadata['clientMutationId']) || legacyId,
        tenantId,
      },
    },
    eventType,
    idempotencyKey:
      firstNonBlankText(item.idempotencyKey) ||
      [tenantId, aggregateType, aggregateId, operation, legacyId].join(':'),
    correlationId: firstNonBlankText(item.correlationId) || `legacy:${id}`,
    causalKey: firstNonBlankText(item.causalKey) || `${aggregateType}:${aggregateId}`,
    ...presentFields({ causalSequence }),
  };
}
