/*
 * Crosses works on one purchase order, once after it was sent and once while it is still a
 * suggestion. `order` writes it with two lines straight into the records, and the works then go
 * through the purchasing mutations. Both crossings share `findWrongLines` for the total, the
 * lines' status and the trail of cancellations; each adds its own rules on receipts or on edits
 * and approval. What is expected follows from the names of the two works, so renaming one means
 * adapting the checks.
 */
import { createEmptyPurchaseOrder, type PurchaseOrder } from '@/purchasing/model/order.ts';
import { buildPurchaseOrderItem } from '@/purchasing/model/order-edits.ts';
import type { PurchaseOrderStatus } from '@/purchasing/model/order-status.ts';
import { type CrossedPair, type Crossing, done, inTurn, type Program, USER, type Work } from './crossing.ts';

/**
 * Used as the ordered quantities and as the receipt of everything. `SENT_ORDERS` looks for this
 * very array with `includes`, so a copy with equal numbers wouldn't be found.
 */
const ORDERED = [10, 5];
/**
 * The check counts trail entries by this reason, so no other work may use it.
 */
const CANCELLED_FOR = 'Preço';
const ORDERED_AT = '2026-03-01T12:00:00.000Z';
const lineOf = (id: string, place: number) => `line ${place} ${id}`;

const order =
  (status: PurchaseOrderStatus): Work =>
  ({ records }, id) => {
    // A line's id comes from its place, which is how receipts and edits find it without reading
    // the order.
    const items = ORDERED.map((quantityOrdered, place) => {
      const product = { productId: `product ${place}`, productName: `Product ${place}`, unitCost: 20 };
      return buildPurchaseOrderItem({ ...product, id: lineOf(id, place), quantityOrdered }, ORDERED_AT);
    });
    const times = { createdAt: ORDERED_AT, updatedAt: ORDERED_AT };
    return records.purchaseOrders.change(id, () => ({
      ...{ ...createEmptyPurchaseOrder(), id, number: id, status, items, ...times },
    }));
  };

/** The counts of both lines. */
const RECEIPTS = { receiveSome: [4, 0], receiveOthers: [6, 2], receiveAll: ORDERED };

const receive =
  (counts: readonly number[]): Work =>
  ({ container }, orderId) => {
    // The place in `counts` picks the line. A count of 0 is sent too and not left out.
    const receipts = counts.map((receivedQuantity, place) => ({
      ...{ itemId: lineOf(orderId, place), receivedQuantity },
    }));
    return done(container.comprasUseCases.mutations.receive({ orderId, user: USER, receipts }));
  };

const step =
  (name: 'approve' | 'send' | 'close'): Work =>
  ({ container }, orderId) =>
    done(container.comprasUseCases.mutations[name]({ orderId, user: USER }));

const cancel: Work = ({ container }, orderId) =>
  done(container.comprasUseCases.mutations.cancel({ orderId, user: USER, reason: CANCELLED_FOR }));

/**
 * Changes the first line alone; the second stays at 5 for 20 each, as the totals expect.
 */
const edit =
  (changes: { quantityOrdered?: number; unitCost?: number }): Work =>
  ({ container }, orderId) =>
    done(
      container.comprasUseCases.mutations.updateDraft({
        ...{ orderId, user: USER, items: [{ itemId: lineOf(orderId, 0), changes }] },
      }),
    );

/**
 * A missing order ends the check with an error, since none of the rules could be tried on it.
 */
async function read({ container }: Program, id: string): Promise<PurchaseOrder> {
  const stored = await container.purchaseOrders.getById(id);
  if (!stored) throw new Error('The order is gone.');
  return stored;
}

function findWrongLines(
  { status, items, totalAmount, auditTrail }: PurchaseOrder,
  pair: CrossedPair,
): string[] {
  const found: string[] = [];
  const isOver = status === 'cancelled' || status === 'closed';
  // Cancelled lines are fine in an order that is over. In one that goes on, they would keep the
  // missing goods from being received.
  if (!isOver && items.some((item) => item.status === 'cancelled'))
    found.push(`it is ${status}, and what it lacks can't be received`);
  // Recomputed from the lines, as merged edits may leave an old sum: 10 and 5 for 20 each make
  // 300, with 12 of the first it is 340.
  const total = items.reduce((sum, item) => sum + item.quantityOrdered * item.unitCost, 0);
  if (totalAmount !== total) found.push(`it costs ${totalAmount} instead of ${total}`);
  const did = [pair.office, pair.stable];
  const told = auditTrail.filter(({ reason }) => reason === CANCELLED_FOR).length;
  // If both cancelled, two entries are expected; the trail may not drop one of them.
  const cancelled = did.filter((work) => work === 'cancel').length;
  if (told !== cancelled) found.push(`its trail tells of ${told} cancellations instead of ${cancelled}`);
  return found;
}

export const SENT_ORDERS: Crossing = {
  begin: order('sent'),
  works: {
    ...Object.fromEntries(Object.entries(RECEIPTS).map(([name, counts]) => [name, receive(counts)])),
    receiveAndClose: inTurn(receive(ORDERED), step('close')),
    cancel,
  },
  async findWrong(program, pair) {
    const stored = await read(program, pair.id);
    const found = findWrongLines(stored, pair);
    const did = [pair.office, pair.stable];
    // Works that receive nothing, such as `cancel`, count as zero on both lines.
    const receipts = did.map((work) => {
      return work === 'receiveAndClose' ? ORDERED : (RECEIPTS[work as keyof typeof RECEIPTS] ?? [0, 0]);
    });
    for (const [place, item] of stored.items.entries()) {
      // The larger count holds for each line, not the sum: `receiveSome` with [4, 0] and
      // `receiveOthers` with [6, 2] give 6 and 2.
      const arrived = Math.max(...receipts.map((counts) => counts[place] ?? 0));
      if (item.quantityReceived !== arrived)
        found.push(`${item.quantityReceived} arrived instead of ${arrived}`);
    }
    // Full receipt outweighs a cancellation, even a later one, which is why the next check leaves
    // that case out.
    if (receipts.includes(ORDERED) && stored.status !== 'received' && stored.status !== 'closed')
      found.push(`all arrived, and it is ${stored.status}`);
    // What the stable did is later, so its cancellation must stand over a partial receipt.
    if (pair.stable === 'cancel' && !receipts.includes(ORDERED) && stored.status !== 'cancelled')
      found.push(`cancelled last, it is ${stored.status}`);
    return found;
  },
};

export const NEW_ORDERS: Crossing = {
  begin: order('suggested'),
  works: {
    ...{ approve: step('approve'), send: inTurn(step('approve'), step('send')), cancel },
    ...{ orderMore: edit({ quantityOrdered: 12 }), correctCost: edit({ unitCost: 18 }) },
  },
  async findWrong(program, pair) {
    const stored = await read(program, pair.id);
    const found = findWrongLines(stored, pair);
    const did = [pair.office, pair.stable];
    const [line] = stored.items;
    // The supplier has the order as it was approved.
    const isApproved = did.includes('approve') || did.includes('send');
    // Approval by either side voids the other's edit, in whatever order they came. Without it both
    // edits hold together: 12 for 18 each.
    const quantity = did.includes('orderMore') && !isApproved ? 12 : 10;
    const cost = did.includes('correctCost') && !isApproved ? 18 : 20;
    if (line?.quantityOrdered !== quantity) found.push(`${line?.quantityOrdered} ordered`);
    if (line?.unitCost !== cost) found.push(`${line?.unitCost} for each`);
    // Whoever approved it too didn't know.
    const further = { send: 'sent', cancel: 'cancelled' } as const;
    // Sending and cancelling go further than approving and must win over it. Who wins between
    // those two isn't checked here.
    for (const work of ['send', 'cancel'] as const)
      if (did.includes('approve') && did.includes(work) && stored.status !== further[work])
        found.push(`${further[work]} by one, it is ${stored.status}`);
    const edits = stored.auditTrail.filter(({ eventType }) => eventType === 'purchase-order.draft-updated');
    // A voided edit may stay in the trail if its reason says at the start that it had no effect.
    if (isApproved && edits.some(({ reason }) => !reason?.startsWith('Sem efeito')))
      found.push('its trail tells of an edit that it lacks');
    return found;
  },
};
