import { compareCodeUnits } from '@/lib/sorting.ts';
import { isOneOf } from '@/lib/values.ts';
import {
  keepEveryEntry,
  listChangedParts,
  listCrossedTexts,
  type RecordParts,
  takeFrom,
  takeParts,
} from '@/sync/model/record-parts.ts';
import { stampJoinedPart } from '@/sync/model/version-stamps.ts';
import type { PurchaseOrder, PurchaseOrderAuditEntry, PurchaseOrderItem } from './order.ts';
import {
  EDITABLE_PURCHASE_ORDER_STATUSES,
  resolvePurchaseItemReceiptStatus,
  rollUpPurchaseOrderStatus,
} from './order-status.ts';
import { recalculatePurchaseOrderTotals } from './order-totals.ts';

const STATUS_FIELDS = [
  'status',
  'approvedByUserId',
  'approvedAt',
  'cancelledByUserId',
  'cancelledAt',
  'cancellationReason',
  'closedAt',
] as const satisfies readonly (keyof PurchaseOrder)[];

/** Goods may arrive in the stable while the office writes to the supplier. */
export const ORDER_PARTS: RecordParts = {
  entries: ['items', 'auditTrail'],
  lines: ['items'],
  texts: ['notes', 'internalNotes'],
  together: [['supplierId', 'supplierName', 'supplierDocumentDigits'], STATUS_FIELDS],
};

/** What the supplier is to deliver, and for how much. */
const APPROVED_PARTS = [
  ...['items', 'supplierId', 'supplierName', 'supplierDocumentDigits'],
  ...['expectedDeliveryDate', 'paymentTermDays'],
];

const VOID_EDIT = 'Sem efeito: o pedido foi aprovado em outro aparelho sem esta alteração.';

interface OrderVersions {
  own: PurchaseOrder;
  servers: PurchaseOrder;
}

/** Totals and the state of the delivery follow from the lines, which may have come from either. */
export function addUpLines(joined: PurchaseOrder, versions: OrderVersions): PurchaseOrder {
  const merged = keepDeliveries(keepApproved(keepStep(joined, versions), versions), versions);
  const isCancelled = merged.status === 'cancelled' && !merged.items.every(isReceived);
  const items = merged.items.map((item) => withStatus(item, isCancelled));
  const isEnded = isCancelled || merged.status === 'closed';
  return {
    ...recalculatePurchaseOrderTotals({ ...merged, items }),
    status: isEnded ? merged.status : rollUpPurchaseOrderStatus(items, merged.status),
    auditTrail: keepEveryEntry(
      merged.auditTrail,
      versions.servers.auditTrail,
      versions.own.auditTrail,
    ).toSorted((a, b) => compareCodeUnits(a.occurredAt, b.occurredAt)),
  };
}

/** Approved once more by somebody who didn't know that it was sent, it would be sent twice; cancelled, it would go out. */
function keepStep(merged: PurchaseOrder, { own, servers }: OrderVersions): PurchaseOrder {
  const further = [own, servers].find(
    ({ status }) => !isOneOf([...EDITABLE_PURCHASE_ORDER_STATUSES, 'approved'], status),
  );
  return merged.status === 'approved' && further ? takeFrom(further, merged, STATUS_FIELDS) : merged;
}

/** The supplier has the order as it was approved. Whoever went on typing elsewhere didn't know, as the trail then says. */
function keepApproved(merged: PurchaseOrder, { own, servers }: OrderVersions): PurchaseOrder {
  const [approved, other] = [own, servers].filter(isApproved);
  if (!approved || other) return merged;
  const known = new Set(approved.auditTrail.map(({ id }) => id));
  const isUnknownEdit = ({ id, eventType, field, reason }: PurchaseOrderAuditEntry) =>
    eventType === 'purchase-order.draft-updated' &&
    !isOneOf(ORDER_PARTS.texts, field) &&
    (reason === VOID_EDIT || !known.has(id));
  if (!merged.auditTrail.some(isUnknownEdit)) return merged;
  const isOfApproval = (name: string) => APPROVED_PARTS.includes(name.split('.')[0] ?? '');
  const edited = listChangedParts(approved, merged, ORDER_PARTS).filter(isOfApproval);
  return merged.auditTrail
    .filter((entry) => isUnknownEdit(entry) && entry.reason !== VOID_EDIT)
    .reduce(voidEdit, takeParts(approved, merged, edited, ORDER_PARTS));
}

/** Without a stamp of its own, the reason would give way to the editor's when two versions meet once more. */
function voidEdit(order: PurchaseOrder, { id }: PurchaseOrderAuditEntry): PurchaseOrder {
  return {
    ...order,
    auditTrail: order.auditTrail.map((entry) => (entry.id === id ? { ...entry, reason: VOID_EDIT } : entry)),
    fieldHlc: stampJoinedPart(order.fieldHlc ?? {}, `auditTrail.${id}`),
  };
}

function isApproved({ status }: PurchaseOrder): boolean {
  return !isOneOf([...EDITABLE_PURCHASE_ORDER_STATUSES, 'cancelled'], status);
}

/** What arrived has arrived, though somebody else counted less without knowing of it. */
function keepDeliveries(merged: PurchaseOrder, { own, servers }: OrderVersions): PurchaseOrder {
  const crossed = listCrossedTexts(own, servers, { ...ORDER_PARTS, texts: ['items'] });
  let fieldHlc = merged.fieldHlc ?? {};
  const items = merged.items.map((item) => {
    const part = `items.${item.id}.quantityReceived`;
    if (!crossed.includes(part)) return item;
    const versions = [...own.items, ...servers.items].filter(({ id }) => id === item.id);
    fieldHlc = stampJoinedPart(fieldHlc, part);
    return { ...item, quantityReceived: Math.max(...versions.map((version) => version.quantityReceived)) };
  });
  return { ...merged, items, fieldHlc };
}

function isReceived({ quantityOrdered, quantityReceived }: PurchaseOrderItem): boolean {
  return resolvePurchaseItemReceiptStatus(quantityOrdered, quantityReceived) === 'received';
}

/** As a cancellation leaves the lines; those of an order that goes on can be received. */
function withStatus(item: PurchaseOrderItem, isCancelled: boolean): PurchaseOrderItem {
  if (isCancelled) return { ...item, status: isReceived(item) ? 'received' : 'cancelled' };
  return {
    ...item,
    status: resolvePurchaseItemReceiptStatus(item.quantityOrdered, item.quantityReceived),
  };
}
