/*
 * Applies what somebody changed to a stored order and records each change with its value before
 * and after. The edits run in a fixed sequence, header, changed lines, removed lines, new lines,
 * and all steps append to one shared list of changes. Each step works on copies, so the stored
 * order stays as it was, and a refusal in any step is meant to stop the whole edit. Neither the
 * totals of the order nor the totalAmount of a changed line is worked out here.
 */
import { nonNegativeDecimal4Or } from '@/catalog/model/quantity.ts';
import { createId } from '@/lib/ids.ts';
import { refuse } from '@/lib/refusal.ts';
import type { AuditScalar, PurchaseOrder, PurchaseOrderItem } from './order.ts';
import { withLineTotal } from './order-totals.ts';

/**
 * Both the type of the header and the loop in applyHeader come from this list: a field added here
 * becomes editable and is recorded in the trail. It has to be a text, because it is trimmed.
 */
export const PURCHASE_ORDER_HEADER_TEXTS = [
  'supplierName',
  'supplierDocumentDigits',
  'expectedDeliveryDate',
  'notes',
  'internalNotes',
] as const satisfies readonly (keyof PurchaseOrder)[];

const ITEM_TEXTS = [
  'productCode',
  'supplierItemCode',
  'unit',
  'expectedDeliveryDate',
  'notes',
] as const satisfies readonly (keyof PurchaseOrderItem)[];

/**
 * Also the figures of the forms in order-form.ts, where they are typed as text and parsed before
 * they get here.
 */
export const PURCHASE_ORDER_ITEM_FIGURES = [
  'quantityOrdered',
  'unitCost',
  'discountAmount',
] as const satisfies readonly (keyof PurchaseOrderItem)[];

export type PurchaseOrderHeader = Pick<
  PurchaseOrder,
  (typeof PURCHASE_ORDER_HEADER_TEXTS)[number] | 'paymentTermDays'
>;
export type PurchaseOrderItemChanges = Partial<
  Pick<PurchaseOrderItem, (typeof ITEM_TEXTS)[number] | (typeof PURCHASE_ORDER_ITEM_FIGURES)[number]>
>;
export type NewPurchaseOrderItem = Pick<PurchaseOrderItem, 'productId' | 'productName' | 'quantityOrdered'> &
  Partial<PurchaseOrderItem>;

/** What somebody changed in an order; nothing else of it is touched. */
export interface PurchaseOrderEdits {
  header?: Partial<PurchaseOrderHeader>;
  /**
   * If one itemId comes twice, the later changes replace the earlier ones; they aren't merged.
   */
  items?: readonly { itemId: string; changes: PurchaseOrderItemChanges }[];
  removedItemIds?: readonly string[];
  newItems?: readonly NewPurchaseOrderItem[];
}

/** One entry of the order's trail. */
export interface PurchaseOrderChange {
  /**
   * The name of the changed field or, for a whole line, "itemAdded" or "itemRemoved".
   */
  field: string;
  /**
   * Absent for a change of the header; describeOpenOrderChange tells the two kinds apart by it.
   */
  itemId?: string;
  beforeValue: AuditScalar;
  afterValue: AuditScalar;
}

export interface EditedPurchaseOrder {
  order: PurchaseOrder;
  /** In the order in which they were made; none when all was so already. */
  changes: PurchaseOrderChange[];
}

/**
 * The sequence matters. New lines take over a delivery date changed in the same edit, and a
 * product whose line is removed can be added again at once. Since removal is checked before
 * anything is added, taking out all lines is refused even when new ones come along.
 */
export function applyPurchaseOrderEdits(
  stored: PurchaseOrder,
  edits: PurchaseOrderEdits,
  now: string,
): EditedPurchaseOrder {
  const changes: PurchaseOrderChange[] = [];
  const header = applyHeader(stored, edits.header ?? {}, changes);
  const edited = applyItemChanges(header, edits.items ?? [], { changes, now });
  const kept = removeItems(edited, edits.removedItemIds ?? [], changes);
  return { order: addItems(kept, edits.newItems ?? [], { changes, now }), changes };
}

export function describeOpenOrderChange(changes: readonly PurchaseOrderChange[]): string {
  // One change of a line is enough for the text about items, even if the header was changed too.
  return changes.some(({ itemId }) => itemId)
    ? 'Alteração operacional de itens em pedido aberto.'
    : 'Alteração operacional de pedido aberto.';
}

function applyHeader(
  stored: PurchaseOrder,
  header: Partial<PurchaseOrderHeader>,
  changes: PurchaseOrderChange[],
): PurchaseOrder {
  const order = { ...stored };
  for (const field of PURCHASE_ORDER_HEADER_TEXTS) {
    // Undefined means that the field wasn't edited, while an empty text clears it. Spaces typed
    // around an unchanged text record nothing.
    const text = header[field]?.trim();
    if (text === undefined || text === stored[field]) continue;
    order[field] = text;
    changes.push({ field, beforeValue: stored[field], afterValue: text });
  }
  const { paymentTermDays: before } = stored;
  // Days are whole: 30.5 becomes 30. Without a typed term the stored one is taken, so nothing is
  // recorded.
  const days = Math.trunc(nonNegativeDecimal4Or(header.paymentTermDays ?? before));
  if (days !== before) {
    order.paymentTermDays = days;
    changes.push({ field: 'paymentTermDays', beforeValue: before, afterValue: days });
  }
  return order;
}

interface Editing {
  changes: PurchaseOrderChange[];
  now: string;
}

function applyItemChanges(
  order: PurchaseOrder,
  edits: NonNullable<PurchaseOrderEdits['items']>,
  { changes, now }: Editing,
): PurchaseOrder {
  const editsById = new Map(edits.map((edit) => [edit.itemId, edit.changes]));
  // All ids are checked before the first line is changed. Without this, changes to an unknown line
  // would be dropped silently by the map below.
  for (const { itemId } of edits) {
    if (!order.items.some(({ id }) => id === itemId)) refuse('Item de pedido não encontrado.');
  }
  const items = order.items.map((stored) => {
    const edit = editsById.get(stored.id);
    // An untouched line stays the same object and keeps its updatedAt.
    if (!edit) return stored;
    const item = { ...stored };
    // Stamps the line along with the entry, so updatedAt moves only when a value really differs.
    const record = (field: string, beforeValue: AuditScalar, afterValue: AuditScalar) => {
      changes.push({ field, itemId: stored.id, beforeValue, afterValue });
      item.updatedAt = now;
    };
    for (const field of ITEM_TEXTS) {
      const typed = edit[field];
      if (typed === undefined) continue;
      // The unit is normalized before it is compared: "cx" typed over "CX" is no change, and a
      // blank one counts as "UN".
      const text = field === 'unit' ? normalizeUnit(typed) : typed.trim();
      if (text === stored[field]) continue;
      item[field] = text;
      record(field, stored[field], text);
    }
    for (const field of PURCHASE_ORDER_ITEM_FIGURES) {
      // The stored figure is the fallback for one that the edit leaves out.
      const figure = nonNegativeDecimal4Or(edit[field], stored[field]);
      if (figure === stored[field]) continue;
      item[field] = figure;
      record(field, stored[field], figure);
    }
    return item;
  });
  return { ...order, items };
}

function removeItems(
  order: PurchaseOrder,
  removedIds: readonly string[],
  changes: PurchaseOrderChange[],
): PurchaseOrder {
  for (const itemId of removedIds) {
    const item = order.items.find(({ id }) => id === itemId);
    if (!item) return refuse('Item de pedido não encontrado para exclusão.');
    // What has arrived must keep its line, so any received quantity, however small, blocks the
    // removal.
    if (item.quantityReceived > 0) refuse('Item com recebimento registrado não pode ser excluído.');
    // The name goes into the trail because the line itself won't be there to look it up.
    changes.push({ field: 'itemRemoved', itemId, beforeValue: item.productName, afterValue: null });
  }
  const items = order.items.filter(({ id }) => !removedIds.includes(id));
  // Asked only when something was removed, so an order that already has no lines can still have
  // its header edited.
  if (removedIds.length > 0 && items.length === 0) refuse(LAST_ITEM_MESSAGE);
  return { ...order, items };
}

export const LAST_ITEM_MESSAGE =
  'O pedido precisa manter ao menos um item. Cancele o pedido se a compra não será realizada.';

function addItems(
  order: PurchaseOrder,
  added: readonly NewPurchaseOrderItem[],
  { changes, now }: Editing,
): PurchaseOrder {
  const items = [...order.items];
  for (const given of added) {
    // The order's date comes first so that a date given with the line wins. A blank one wins as
    // well and leaves the line without a date.
    const item = buildPurchaseOrderItem({ expectedDeliveryDate: order.expectedDeliveryDate, ...given }, now);
    refuseUnusableItem(item);
    // Sent twice, it is there already.
    if (items.some(({ id }) => id === item.id)) continue;
    // items already holds the lines added earlier in this loop, so two new lines of one product
    // are refused too. A cancelled line doesn't stand in the way.
    if (items.some(({ productId, status }) => productId === item.productId && status !== 'cancelled')) {
      refuse('Produto já incluído no pedido. Altere a quantidade do item existente.');
    }
    items.push(item);
    changes.push({ field: 'itemAdded', itemId: item.id, beforeValue: null, afterValue: item.productName });
  }
  return { ...order, items };
}

function refuseUnusableItem({
  productId,
  productName,
  quantityOrdered,
  unitCost,
  discountAmount,
}: PurchaseOrderItem) {
  if (!productId || !productName) refuse('Produto obrigatório para incluir item no pedido.');
  if (quantityOrdered <= 0) refuse('Quantidade do novo item deve ser maior que zero.');
  // A discount may eat up the whole line: for 3 at 10, 30 is accepted and 31 refused.
  if (discountAmount > quantityOrdered * unitCost) {
    refuse('Desconto do novo item não pode superar o subtotal do item.');
  }
}

/** A line of which nothing has arrived yet. */
export function buildPurchaseOrderItem(given: NewPurchaseOrderItem, now: string): PurchaseOrderItem {
  const text = (value: string | undefined) => value?.trim() ?? '';
  // A given id is kept, since addItems recognizes a line sent twice by it. Received quantity,
  // status and both timestamps are set here whatever was given, and the snapshot's key is left out
  // altogether where there is none.
  return withLineTotal({
    ...(given.recommendationSnapshot && { recommendationSnapshot: given.recommendationSnapshot }),
    id: text(given.id) || createId('po-item'),
    productId: text(given.productId),
    productName: text(given.productName),
    productCode: text(given.productCode),
    supplierItemCode: text(given.supplierItemCode),
    unit: normalizeUnit(text(given.unit)),
    quantityOrdered: given.quantityOrdered,
    quantityReceived: 0,
    unitCost: given.unitCost ?? 0,
    discountAmount: given.discountAmount ?? 0,
    totalAmount: 0,
    expectedDeliveryDate: text(given.expectedDeliveryDate),
    requiresBatch: given.requiresBatch ?? false,
    requiresExpiry: given.requiresExpiry ?? false,
    status: 'open',
    notes: text(given.notes),
    createdAt: now,
    updatedAt: now,
  });
}

export function normalizeUnit(unit: string): string {
  // " cx " becomes "CX", and a blank unit "UN".
  return unit.trim().toUpperCase() || 'UN';
}
