/*
 * Checks the order model from reading a stored record to receiving goods and saving an edited
 * form. Most cases build their order through the reader, so they start from what the program would
 * hold after loading. Expected figures are worked out by hand, and messages are compared in
 * Portuguese because users read them.
 */
import { aProduct } from '@tests/support/records.ts';
import { describe, expect, it } from 'vitest';
import {
  changeLineUnit,
  describeDoubtfulReceipts,
  layEditsOver,
  listPurchaseOrderEdits,
  type PurchaseOrderForm,
  purchaseOrderToForm,
  readProposedCost,
  refuseWrongFigures,
} from './order-form.ts';
import { normalizePurchaseOrder } from './order-reader.ts';
import type { PurchaseOrderStatus } from './order-status.ts';
import { applyPurchaseReceipts } from './order-totals.ts';
import { isBoughtTogether } from './replenishment.ts';

const NOW = '2026-03-05T12:00:00.000Z';

/**
 * A sent order with the given lines; whatever a line leaves out is filled in by the reader.
 */
function order(...items: readonly object[]) {
  return normalizePurchaseOrder({ id: 'po', status: 'sent', updatedAt: NOW, items });
}

// Equal ids decide even where the names differ, and differing ids outweigh a matching name. The
// name only helps out when the id is missing, without regard to case; two blanks don't match.
it.each([
  ['campo-alto', 'Campo Alto Ltda', true],
  ['', 'campo alto', true],
  ['', 'Vetmax', false],
  ['', '', false],
  ['vetmax', 'Campo Alto', false],
])(
  'orders a product of supplier "%s", named "%s", with those of Campo Alto: %s',
  (supplierId, supplierName, expected) => {
    const other = { supplierId: 'campo-alto', supplierName: 'Campo Alto' };
    expect(isBoughtTogether({ supplierId, supplierName }, other)).toBe(expected);
  },
);

describe('receiving goods', () => {
  // Line "c" is cancelled: it must neither take goods nor keep the order from being received.
  const lines = [
    { id: 'a', quantityOrdered: 10, unitCost: 3 },
    { id: 'b', quantityOrdered: 2, unitCost: 5 },
    { id: 'c', quantityOrdered: 1, unitCost: 7, status: 'cancelled' },
  ];
  // The amounts are 10 × 3 + 2 × 5 = 40, then 30 + 1.5 × 5 = 37.5, then 30 for 12 pieces of which
  // only 10 count.
  it.each<[string, Record<string, number>, PurchaseOrderStatus, number]>([
    ['all that was ordered', { a: 10, b: 2 }, 'received', 40],
    ['one line short', { a: 10, b: 1.5 }, 'partially_received', 37.5],
    ['more than was ordered, which adds no value', { a: 12 }, 'divergent', 30],
    ['what is not on the order, or was cancelled', { x: 1, c: 1 }, 'sent', 0],
  ])('%s', (_, received, status, receivedAmount) => {
    const receipts = Object.entries(received).map(([itemId, quantity]) => ({
      itemId,
      receivedQuantity: quantity,
    }));
    const outcome = applyPurchaseReceipts(order(...lines), receipts, NOW);
    expect(outcome.order).toMatchObject({ status, receivedAmount });
    expect(outcome.hasDivergence).toBe(status === 'divergent');
    // Only "a" and "b" can change: "x" isn't on the order and "c" is cancelled.
    expect(outcome.changedItemIds).toEqual(Object.keys(received).filter((id) => 'ab'.includes(id)));
  });

  it('takes quantities as totals so far: the same one again changes nothing', () => {
    const first = applyPurchaseReceipts(order(...lines), [{ itemId: 'a', receivedQuantity: 4 }], NOW);
    // Starts from the first outcome, and differs from its 4 only beyond the fourth decimal.
    const again = applyPurchaseReceipts(first.order, [{ itemId: 'a', receivedQuantity: 4.00001 }], NOW);
    expect(again.changedItemIds).toEqual([]);
    expect(again.order.items[0]?.quantityReceived).toBe(4);
  });
});

it('asks about a second delivery that was typed over the first, not added to it', () => {
  const stored = order(
    { id: 'a', productName: 'Seringa', quantityOrdered: 10, quantityReceived: 6 },
    { id: 'b', productName: 'Gaze', quantityOrdered: 5, quantityReceived: 5 },
  );
  // Line "b" is complete and typed as it stands, so it must add no question of its own.
  const type = (a: number) =>
    describeDoubtfulReceipts(stored, [
      { itemId: 'a', receivedQuantity: a },
      { itemId: 'b', receivedQuantity: 5 },
    ]);
  // The question offers the sum as the way out: 6 there and 3 more make 9.
  expect(type(3)).toBe('Seringa: o total recebido passará de 6 para 3. Se chegaram mais 3, informe 9.');
  expect(type(6)).toBe('Seringa: o total recebido continua 6. Se chegaram mais 6, informe 12.');
  expect(type(9)).toBe('');
  // A higher total can be doubtful too: 18 and 20 more make 38, which still fits into the 60
  // ordered. Above, 9 more on top of 6 would have made 15 of 10.
  const half = order({ id: 'a', productName: 'Soro', quantityOrdered: 60, quantityReceived: 18 });
  expect(describeDoubtfulReceipts(half, [{ itemId: 'a', receivedQuantity: 20 }])).toBe(
    'Soro: o total recebido passará de 18 para 20. Se chegaram mais 20, informe 38.',
  );
});

// The first has a letter O among its digits, the second is a percentage where an amount is due.
// Both must be refused rather than read as some other number.
it.each([
  [{ quantityOrdered: '1O0' }, 'Quantidade de Gaze: informe só o número.'],
  [{ discountAmount: '10%' }, 'Desconto de Gaze: informe o valor em reais.'],
])('saves no order with %o', (typed, message) => {
  const form = purchaseOrderToForm(order({ id: 'a', productName: 'Gaze', quantityOrdered: 10 }));
  const lines = form.lines.map((line) => ({ ...line, ...typed }));
  expect(() => refuseWrongFigures({ ...form, lines })).toThrow(message);
});

describe('the price of a line whose unit is typed anew', () => {
  const box = { purchaseUnit: 'CX', conversionFactor: 10 };
  // Stocked and priced by the millilitre: a bottle of 50 at 0,77 costs 38,50.
  const bottle = { stockUnit: 'ML', purchaseUnit: 'FR', conversionFactor: 50, lastCost: 0.77 };
  // Each row gives what the catalog knows, the price in the form, the units typed one after
  // another, the price expected at the end and, if it isn't "UN", the unit at the start. A price
  // is converted only while it is the catalog's own: 38,50 becomes 385 for a box of 10, but 370
  // stays. An unknown box size gives 0, not a guess.
  it.each([
    ['goes from a piece to the box', box, '38,50', ['CX'], '385'],
    ['and back', box, '385', ['UN'], '38,50', 'CX'],
    ['whatever is half typed meanwhile', box, '38,50', ['C', 'CX'], '385'],
    ['waits for somebody who knows how much a box holds', {}, '38,50', ['CX'], '0'],
    ['also where the catalog has a box and no count', { purchaseUnit: 'CX' }, '38,50', ['CX'], '0'],
    ['is that of a bottle for what is stocked by the millilitre', bottle, '0,77', ['UN'], '38,50', 'ML'],
    ['stays as it was typed', box, '370', ['', 'C', 'CX'], '370'],
  ])('%s', (_, known, unitCost, typed, expected, unit = 'UN') => {
    const product = aProduct({ stockUnit: 'UN', purchaseUnit: 'UN', lastCost: 38.5, ...known });
    // Each result is the next input, as with keystrokes, so a half-typed "C" must not spoil the
    // price for "CX".
    const changed = typed.reduce((line, next) => changeLineUnit(line, next, product), { unit, unitCost });
    expect(changed).toEqual({ unit: typed.at(-1), unitCost: expected });
  });

  // The rows differ only in the audit trail. An untouched proposal follows the catalog, now 40
  // apiece, to 400 for the box; a cost that somebody changed is kept.
  it.each([
    ['of the box, though the piece has become dearer since the order was proposed', [], '400'],
    ['as somebody changed it', [{ itemId: 'a', field: 'unitCost' }], '38,50'],
  ])('is that %s', (_, auditTrail, expected) => {
    const item = { id: 'a', unit: 'UN', unitCost: 38.5, recommendationSnapshot: {} };
    const stored = normalizePurchaseOrder({ items: [item], auditTrail });
    const line = { unit: 'UN', unitCost: '38,50' };
    const product = aProduct({ stockUnit: 'UN', lastCost: 40, ...box });
    expect(changeLineUnit(line, 'CX', product, readProposedCost(stored, 'a')).unitCost).toBe(expected);
  });
});

it('saves the rest of an edit whose line somebody else has taken out', () => {
  const opened = purchaseOrderToForm(order({ id: 'a', productName: 'Gaze' }, { id: 'b' }));
  // Edits are taken against the order as it was opened, then laid over the stored one, which has
  // lost line "a" meanwhile.
  const save = (typed: PurchaseOrderForm) =>
    layEditsOver(order({ id: 'b' }), listPurchaseOrderEdits(opened, typed) ?? {}, typed);
  const lines = opened.lines.map((line) => ({ ...line, quantityOrdered: '3' }));
  // Line "a" was edited here, so dropping it silently would lose that edit.
  expect(() => save({ ...opened, lines })).toThrow('Gaze já saiu do pedido');
  // Here "a" is gone from the form as well. It isn't listed as removed, since the stored order no
  // longer has it.
  expect(save({ ...opened, notes: 'Urgente', lines: lines.slice(1) })).toMatchObject({
    header: { notes: 'Urgente' },
    items: [{ itemId: 'b' }],
    removedItemIds: [],
  });
});

describe('reading a stored order', () => {
  it('trusts no stored total and no line below zero', () => {
    const read = order(
      { quantityOrdered: 10, unitCost: 2, discountAmount: 25, totalAmount: 999 },
      { unitCost: -1 },
    );
    // 10 × 2 is 20 and the discount 25, so the line stops at 0 and the stored 999 is gone.
    expect(read).toMatchObject({ subtotalAmount: 20, discountAmount: 25, totalAmount: 0 });
    expect(read.items.map((item) => [item.totalAmount, item.unitCost])).toEqual([
      [0, 2],
      [0, 0],
    ]);
  });

  // Unknown statuses fall back to a default instead of failing, and an audit entry that is no
  // object is dropped.
  it('reads whatever lies there as an order', () => {
    const read = normalizePurchaseOrder({
      status: 'pending',
      syncStatus: 'x',
      items: [{ status: 'done', recommendationSnapshot: { periodDays: 90.123456, reason: null } }],
      auditTrail: ['text', { eventType: 'purchase-order.sent', beforeValue: {}, afterValue: null }],
      deletedAt: null,
    });
    expect(read).toMatchObject({ status: 'draft', syncStatus: 'synced', source: 'manual' });
    expect(read.items[0]).toMatchObject({ status: 'open', unit: 'UN' });
    expect(read.items[0]?.recommendationSnapshot).toMatchObject({ periodDays: 90.1235, reason: '' });
    expect(read.auditTrail).toHaveLength(1);
    // An object is no audit value and is left out, whereas `null` is one and stays.
    expect(read.auditTrail[0]).not.toHaveProperty('beforeValue');
    expect(read.auditTrail[0]).toHaveProperty('afterValue', null);
    expect(read).not.toHaveProperty('deletedAt');
    expect(normalizePurchaseOrder(undefined).items).toEqual([]);
  });
});
