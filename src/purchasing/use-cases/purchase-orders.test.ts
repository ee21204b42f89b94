/*
 * Takes purchase orders and restocking suggestions through the use cases of a test clinic, from a
 * bottle running low to an order that is closed or cancelled. Tests that need an order open the
 * clinic with one product and its recorded use, turn the resulting recommendation into a draft,
 * and unwrap the answers that have to succeed. The expected figures hang on that product's numbers
 * and on a clock standing at 13:00 UTC on 10 March 2026, so a change to either shifts quantities,
 * dates and the order number together. An order must be approved before it is sent, and fully
 * received before it is closed.
 */
import { aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';
import { createEmptyInventoryMovement } from '@/catalog/model/movements.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import type { PurchaseOrder } from '../model/order.ts';
import {
  listPurchaseOrderEdits,
  type PurchaseOrderLineForm,
  purchaseOrderToForm,
} from '../model/order-form.ts';

/**
 * Become the permission names of MANAGER, so a step missing here would be refused in the tests
 * that call it.
 */
const STEPS = ['create', 'edit', 'approve', 'send', 'receive', 'close', 'cancel'];

/**
 * The admin role doesn't replace the snapshot: the same user with an empty permissionSnapshot is
 * refused approval further down.
 */
const MANAGER = {
  id: 'user_ana',
  login: 'ana',
  role: 'admin',
  permissionSnapshot: STEPS.map((step) => `compras.order.${step}`),
} satisfies ActingUser;

/**
 * Has one permission more than MANAGER, the one needed to take in a quantity beyond the tolerance.
 */
const OVERSEER = {
  ...MANAGER,
  permissionSnapshot: [...MANAGER.permissionSnapshot, 'compras.matching.override'],
} satisfies ActingUser;

/** Uses one bottle a day, has ten, and buys them by the dozen. */
const FLUNIXIN = aProduct({
  id: 'flunixin',
  name: 'Flunixin',
  stockUnit: 'FR',
  stockQuantity: 10,
  leadTimeDays: 7,
  safetyStockQuantity: 5,
  targetCoverageDays: 30,
  purchaseMultiple: 12,
});

/**
 * Gives by default an outgoing movement for an encounter on 20 February, inside the 90 days that
 * count as recent use. The known fields are spread last and so win over the defaults, and a fresh
 * id keeps several movements of one test apart.
 */
function aMovement(known: Partial<InventoryMovement>): InventoryMovement {
  return {
    ...createEmptyInventoryMovement(),
    id: crypto.randomUUID(),
    productId: FLUNIXIN.id,
    movementType: 'OUT',
    sourceType: 'encounter',
    occurredAt: '2026-02-20T12:00:00.000Z',
    ...known,
  };
}

/**
 * The 90 bottles used within the 90-day window make the demand exactly one a day, on which the
 * reorder point, the target and the stockout date in the tests rest.
 */
async function openClinic() {
  const clinic = await openTestClinic();
  await clinic.products.upsert(FLUNIXIN);
  await clinic.inventoryMovements.saveMany([aMovement({ quantity: 90 })]);
  const { mutations, replenishment } = clinic.comprasUseCases;
  return { ...clinic, mutations, replenishment };
}

type Clinic = Awaited<ReturnType<typeof openClinic>>;

/**
 * Turns a refusal into an exception that carries its message, so a step that ought to succeed
 * fails the test with the reason, and the caller gets the order without checking for success.
 */
async function done(
  answer: Promise<{ success: true; order: PurchaseOrder } | { success: false; message: string }>,
) {
  const result = await answer;
  if (!result.success) throw new Error(result.message);
  return result.order;
}

/**
 * Needs stock below the reorder point, or there would be nothing to recommend and no line to
 * order. With FLUNIXIN as openClinic stores it, the draft has one line of 36 bottles at 20 each,
 * and later amounts are worked out from that cost.
 */
async function order({ mutations, replenishment }: Clinic): Promise<PurchaseOrder> {
  const recommendations = (await replenishment.execute()).map((recommendation) => ({
    ...recommendation,
    productCode: 'PRD-1',
    unit: 'FR',
    unitCost: 20,
  }));
  return done(
    mutations.createFromRecommendations({
      recommendations,
      supplierId: '',
      supplierName: 'Campo Alto',
      user: MANAGER,
    }),
  );
}

// The added movements must leave the demand at one a day. The one of 1 November lies about 129
// days back, outside the 90-day window; the others are recent enough, but are a reversed import, a
// transfer and a deleted record.
it('recommends what runs out, until it is on its way', async () => {
  const clinic = await openClinic();
  const { inventoryMovements, replenishment } = clinic;
  // None of these tells that the clinic used more, or less.
  await inventoryMovements.saveMany([
    aMovement({ movementType: 'REVERSAL', sourceType: 'xml_import', quantity: 50 }),
    aMovement({ sourceType: 'transfer', quantity: 30 }),
    aMovement({ quantity: 40, occurredAt: '2025-11-01T12:00:00.000Z' }),
    aMovement({ quantity: 40, deletedAt: '2026-03-01T12:00:00.000Z' }),
  ]);
  const [recommendation] = await replenishment.execute();
  // At one bottle a day the reorder point is 7 days of lead time plus 5 of safety stock, 12. The
  // target is 30 days plus the same 5, 35. From 10 in stock 25 are missing, and the next multiple
  // of 12 is 36. Ten bottles last ten days, until 20 March.
  expect(recommendation).toMatchObject({
    severity: 'warning',
    averageDailyDemand: 1,
    reorderPoint: 12,
    targetStockQuantity: 35,
    suggestedQuantity: 36,
    expectedStockoutAt: '2026-03-20T13:00:00.000Z',
    reason:
      'Estoque utilizável projetado (10) abaixo do ponto de reposição (12) considerando 90 dias de consumo.',
  });
  await order(clinic);
  // The stock is still 10, below the reorder point; the draft alone is enough to silence the
  // recommendation, before anyone approves it.
  expect(await replenishment.execute()).toEqual([]);
});

// With one unit used in 90 days, ten would last for years. A batch that expires on 25 March,
// fifteen days after the test's present, is lost almost whole, so 4 are suggested although the
// stock figure stands above the reorder point of 4.
it.each([
  ['are good for long', '2026-06-30', []],
  ['expire before new ones are used', '2026-03-25', [4]],
])('recommends slowly used goods that %s: %s', async (_, expiryDate, suggested) => {
  const { products, inventoryMovements, comprasUseCases } = await openTestClinic();
  const { batches } = normalizeProduct({ batches: [{ batchNumber: 'A', quantity: 10, expiryDate }] });
  await products.upsert(aProduct({ id: FLUNIXIN.id, stockQuantity: 10, reorderPoint: 4, batches }));
  await inventoryMovements.saveMany([aMovement({ quantity: 1 })]);
  const recommended = await comprasUseCases.replenishment.execute();
  expect(recommended.map(({ suggestedQuantity }) => suggestedQuantity)).toEqual(suggested);
});

// Three boxes of twelve are 36 bottles. Taken as three bottles, they would leave 13 against a
// target of 35, and openPurchaseQuantity would be 3.
it('counts ordered boxes as the bottles that are in them', async () => {
  const clinic = await openClinic();
  const { mutations, replenishment, products } = clinic;
  await products.upsert({ ...FLUNIXIN, purchaseUnit: 'CX', conversionFactor: 12 });
  const { id: orderId, items } = await order(clinic);
  // The unit is written "caixas" while the product says "CX", so the conversion must recognise
  // both as the same unit.
  const inBoxes = items.map(({ id }) => ({ itemId: id, changes: { unit: 'caixas', quantityOrdered: 3 } }));
  await done(mutations.updateDraft({ orderId, user: MANAGER, items: inBoxes }));
  expect(await replenishment.execute()).toEqual([]);
  const suggestions = await clinic.comprasUseCases.suggestions.execute(await products.list());
  expect(suggestions.get(FLUNIXIN.id)?.openPurchaseQuantity).toBe(36);
});

it('carries an order from the recommendation to its goods, and tells each step in its trail', async () => {
  const clinic = await openClinic();
  const { mutations, outbox, audit } = clinic;
  const { id: orderId, items, number } = await order(clinic);
  // The digits after the year are month, day, hour, minute and second of the fixed clock.
  expect(number).toBe('PC-2026-0310130000');
  const itemId = items[0]?.id ?? '';
  const step = { orderId, user: MANAGER };
  // Replaces the suggested 36 by 24 while the order is still a draft; the total of 480 below is 24
  // at 20 each.
  await done(mutations.updateDraft({ ...step, items: [{ itemId, changes: { quantityOrdered: 24 } }] }));
  await done(mutations.approve(step));
  await done(mutations.send(step));
  const half = await done(mutations.receive({ ...step, receipts: [{ itemId, receivedQuantity: 12 }] }));
  expect(half.status).toBe('partially_received');
  // The received quantity is the running total of the line, not what came this time: 12 and then
  // 24 complete an order of 24. Added up they would make 36, and receivedAmount would not match
  // the 480 ordered.
  await done(mutations.receive({ ...step, receipts: [{ itemId, receivedQuantity: 24 }] }));
  const closed = await done(mutations.close(step));
  expect(closed).toMatchObject({ status: 'closed', totalAmount: 480, receivedAmount: 480 });
  const events = closed.auditTrail.map(({ eventType }) => eventType.replace('purchase-order.', ''));
  expect(events).toEqual([
    'created-from-replenishment',
    'draft-updated',
    'approved',
    'sent',
    'received',
    'received',
    'closed',
  ]);
  // One audit entry for each event in the order's own trail: a step that wrote to just one of the
  // two would make the counts differ.
  expect(await audit.list()).toHaveLength(events.length);
  expect((await outbox.listByAggregateId(orderId)).length).toBeGreaterThan(0);
});

// The form is opened once and not refreshed, so it grows staler with each edit, as it would in a
// second window.
it('lays an edit over what another window changed, and writes nothing for an edit that changes nothing', async () => {
  const clinic = await openClinic();
  const { mutations, purchaseOrders } = clinic;
  const created = await order(clinic);
  const step = { orderId: created.id, user: MANAGER };
  const opened = purchaseOrderToForm(created);
  // Compares what is typed with the form as it was opened, not with the stored order, and sends
  // the differences alone. That is why an untouched field can't overwrite what was saved in the
  // meantime.
  const type = (change: Partial<PurchaseOrderLineForm>) => {
    const typed = { ...opened, lines: opened.lines.map((line) => ({ ...line, ...change })) };
    return mutations.updateDraft({ ...step, ...listPurchaseOrderEdits(opened, typed) });
  };
  await done(mutations.updateDraft({ ...step, header: { notes: 'Entregar no haras' } }));
  await done(type({ unitCost: '18,50' }));
  // The point separates thousands here: 1,200 bottles at the 18.50 saved just before make 22,200.
  // The stale form still holds the cost of 20, which would have given 24,000.
  await done(type({ quantityOrdered: '1.200' }));
  const stored = await purchaseOrders.getById(created.id);
  expect(stored).toMatchObject({ notes: 'Entregar no haras', totalAmount: 22_200 });
  // Moves the clock an hour ahead, so that a needless write would show in any time stamped on the
  // order.
  vi.setSystemTime('2026-03-10T14:00:00.000Z');
  // "36,0" equals the 36 the form was opened with, so it is no edit. Compared as text it would
  // count as one and put 36 over the stored 1,200.
  await done(type({ quantityOrdered: '36,0' }));
  // Differs from the stored note by a trailing space alone, which must not count as a change
  // either.
  await done(mutations.updateDraft({ ...step, header: { notes: 'Entregar no haras ' } }));
  expect(await purchaseOrders.getById(created.id)).toEqual(stored);
});

it('refuses what an order does not allow, and leaves it as it was', async () => {
  const clinic = await openClinic();
  const { mutations, purchaseOrders } = clinic;
  const { id: orderId, items } = await order(clinic);
  const itemId = items[0]?.id ?? '';
  const step = { orderId, user: MANAGER };
  // Refusals come back as values with a message, not as exceptions, so the answer is awaited and
  // matched instead of being caught.
  const refused = async (answer: Promise<object>, message: string) => {
    const before = await purchaseOrders.getById(orderId);
    expect(await answer).toMatchObject({ success: false, message });
    expect(await purchaseOrders.getById(orderId)).toEqual(before);
  };
  await refused(
    mutations.approve({ orderId, user: { ...MANAGER, permissionSnapshot: [] } }),
    'Permissão insuficiente: compras.order.approve necessária.',
  );
  await refused(
    mutations.updateDraft({ ...step, removedItemIds: [itemId] }),
    'O pedido precisa manter ao menos um item. Cancele o pedido se a compra não será realizada.',
  );
  await refused(
    mutations.updateDraft({
      ...step,
      newItems: [{ productId: FLUNIXIN.id, productName: 'Flunixin', quantityOrdered: 1 }],
    }),
    'Produto já incluído no pedido. Altere a quantidade do item existente.',
  );
  await refused(mutations.send(step), 'Somente pedido aprovado pode ser enviado ao fornecedor.');
  await done(mutations.approve(step));
  await done(mutations.send(step));
  // Four more than the 36 ordered, enough to exceed the tolerance. A reason without the permission
  // is refused, and so is the permission without a reason.
  const tooMany = { receipts: [{ itemId, receivedQuantity: 40 }] };
  await refused(
    mutations.receive({ ...step, ...tooMany, reason: 'Brinde' }),
    'Divergência de recebimento acima da tolerância exige permissão compras.matching.override.',
  );
  await refused(
    mutations.receive({ orderId, user: OVERSEER, ...tooMany }),
    'Informe o motivo da divergência de recebimento.',
  );
  const divergent = await done(mutations.receive({ orderId, user: OVERSEER, ...tooMany, reason: 'Brinde' }));
  // The amount stops at what was ordered: 36 at 20 is 720, where the 40 received would give 800.
  expect(divergent).toMatchObject({ status: 'divergent', receivedAmount: 720 });
  await refused(mutations.close(step), 'Somente pedido totalmente recebido pode ser fechado.');
  // A reason made of blanks counts as none.
  await refused(mutations.cancel({ ...step, reason: ' ' }), 'Informe o motivo do cancelamento.');
  // Goods already received don't prevent cancelling, and the lines are cancelled along with the
  // order.
  expect(await done(mutations.cancel({ ...step, reason: 'Veio errado' }))).toMatchObject({
    status: 'cancelled',
    items: [{ status: 'cancelled' }],
  });
});

// The caller's list says 2 and the store says 100. The suggestion must read the stock again, or it
// would order goods that are already on the shelf.
it('suggests from the stock as it is, not as a list still shows it', async () => {
  const { comprasUseCases, products } = await openClinic();
  await products.upsert({ ...FLUNIXIN, stockQuantity: 100, batches: [] });
  const listed = { ...FLUNIXIN, stockQuantity: 2, batches: [] };
  const suggestions = await comprasUseCases.suggestions.execute([listed]);
  expect(suggestions.get(FLUNIXIN.id)).toMatchObject({ availableStock: 100, suggestedQuantity: 0 });
});

// The purchase of 7 came later but was reversed under the same sourceId, so the one of 24 remains
// the last. Had the returned one counted, the window would open at 16:00, after the 4 bottles were
// used, and show no consumption.
it('suggests from what was used since the last purchase that was not taken back', async () => {
  const { comprasUseCases, inventoryMovements } = await openClinic();
  const bought = { movementType: 'IN', sourceType: 'xml_import', quantity: 24 } as const;
  const returned = { ...bought, sourceId: 'returned', quantity: 7 };
  await inventoryMovements.saveMany([
    aMovement({ ...bought, occurredAt: '2026-03-09T07:00:00.000Z' }),
    aMovement({ ...returned, occurredAt: '2026-03-09T16:00:00.000Z' }),
    aMovement({ ...returned, movementType: 'REVERSAL', occurredAt: '2026-03-09T17:00:00.000Z' }),
    aMovement({ quantity: 4, occurredAt: '2026-03-09T15:00:00.000Z' }),
  ]);
  const suggestions = await comprasUseCases.suggestions.execute([FLUNIXIN]);
  // The window runs from 07:00 on 9 March to 13:00 on the 10th and counts as two days: 4 bottles
  // in two days are 2 a day, or 60 in 30 days. The 90 used in February lie before it and must not
  // raise the figure.
  expect(suggestions.get(FLUNIXIN.id)).toMatchObject({
    consumptionWindowLabel: 'Desde a última compra',
    lastPurchaseQuantity: 24,
    consumedQuantity: 4,
    averageMonthlyConsumption: 60,
    suggestedQuantity: 60,
  });
});
