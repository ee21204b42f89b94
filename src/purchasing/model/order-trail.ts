/*
 * Turns an audit entry into texts that can be shown as they are. Codes are looked up in the label
 * tables and fall back to themselves; what is absent or blank becomes the common mark for a
 * missing value.
 */
import { formatDateTimeBR, MISSING_VALUE } from '@/lib/formats.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import {
  type AuditScalar,
  PURCHASE_ORDER_AUDIT_EVENT_LABELS,
  PURCHASE_ORDER_FIELD_LABELS,
  type PurchaseOrderAuditEntry,
} from './order.ts';

/** An entry of an order's trail in words, for the screen and for paper. */
export function describeAuditEntry(entry: PurchaseOrderAuditEntry) {
  const { id, eventType, field = '', occurredAt, actorLogin, actorId, reason } = entry;
  return {
    id,
    time: formatDateTimeBR(occurredAt),
    event: PURCHASE_ORDER_AUDIT_EVENT_LABELS[eventType] ?? eventType,
    field: PURCHASE_ORDER_FIELD_LABELS[field] ?? (field || MISSING_VALUE),
    before: describeValue(entry.beforeValue),
    after: describeValue(entry.afterValue),
    actor: firstNonBlankText(actorLogin, actorId, MISSING_VALUE),
    reason: firstNonBlankText(reason, MISSING_VALUE),
  };
}

export type DescribedAuditEntry = ReturnType<typeof describeAuditEntry>;

function describeValue(value: AuditScalar | undefined): string {
  // Tested value by value, not for truthiness: a change from 0 or to `false` has to show as "0" or
  // "false".
  return value === undefined || value === null || value === '' ? MISSING_VALUE : String(value);
}
