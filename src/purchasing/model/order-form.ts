import type { Product } from '@/catalog/model/product-record.ts';
import { formatQuantityPtBr } from '@/catalog/model/quantity.ts';
import { createId } from '@/lib/ids.ts';
import { roundMoney } from '@/lib/money.ts';
import {
  findNoNumber,
  formatCostInput,
  formatNumberInput,
  isNumberText,
  parseMoneyInput,
} from '@/lib/money-input.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { isNonBlankText, isOneOf } from '@/lib/values.ts';
import { stockedPer } from './open-purchases.ts';
import type { PurchaseOrder, PurchaseOrderItem } from './order.ts';
import {
  buildPurchaseOrderItem,
  normalizeUnit,
  PURCHASE_ORDER_HEADER_TEXTS,
  PURCHASE_ORDER_ITEM_FIGURES,
  type PurchaseOrderEdits,
  type PurchaseOrderHeader,
  type PurchaseOrderItemChanges,
} from './order-edits.ts';
import { type PurchaseReceipt, recalculatePurchaseOrderTotals } from './order-totals.ts';
import { orderUnitOf, resolveSuggestedUnitCost } from './purchase-suggestion.ts';

/** A line of an order as it is typed. */
export interface PurchaseOrderLineForm extends Record<(typeof PURCHASE_ORDER_ITEM_FIGURES)[number], string> {
  id: string;
  productId: string;
  productName: string;
  productCode: string;
  unit: string;
  notes: string;
}

/** All that can be typed into an open order: its edit, what arrived of it, and why it ends. */
export interface PurchaseOrderForm extends Record<(typeof PURCHASE_ORDER_HEADER_TEXTS)[number], string> {
  paymentTermDays: string;
  lines: PurchaseOrderLineForm[];
  /** By line: all that has arrived so far. Only what was typed. */
  receipts: Readonly<Record<string, string>>;
  receiptReason: string;
  cancellationReason: string;
}

export function purchaseOrderToForm(order: PurchaseOrder): PurchaseOrderForm {
  return {
    supplierName: order.supplierName,
    supplierDocumentDigits: order.supplierDocumentDigits,
    expectedDeliveryDate: order.expectedDeliveryDate,
    notes: order.notes,
    internalNotes: order.internalNotes,
    paymentTermDays: String(order.paymentTermDays),
    lines: order.items.map(itemToLine),
    receipts: {},
    receiptReason: '',
    cancellationReason: '',
  };
}

function itemToLine(item: PurchaseOrderItem): PurchaseOrderLineForm {
  const { id, productId, productName, productCode, unit, notes } = item;
  return {
    id,
    productId,
    productName,
    productCode,
    unit,
    notes,
    quantityOrdered: formatNumberInput(item.quantityOrdered),
    unitCost: formatCostInput(item.unitCost),
    discountAmount: formatCostInput(item.discountAmount),
  };
}

/** Only what was changed: everything else stays as other windows have left it meanwhile. */
export function listPurchaseOrderEdits(
  opened: PurchaseOrderForm,
  typed: PurchaseOrderForm,
): PurchaseOrderEdits | null {
  const header: Partial<PurchaseOrderHeader> = {};
  for (const field of PURCHASE_ORDER_HEADER_TEXTS)
    if (typed[field] !== opened[field]) header[field] = typed[field];
  if (typed.paymentTermDays !== opened.paymentTermDays) {
    header.paymentTermDays = parseMoneyInput(typed.paymentTermDays);
  }
  const before = new Map(opened.lines.map((line) => [line.id, line]));
  const items = typed.lines.flatMap((line) => {
    const changes = listLineChanges(before.get(line.id) ?? line, line);
    return Object.keys(changes).length > 0 ? [{ itemId: line.id, changes }] : [];
  });
  const newItems = typed.lines
    .filter(({ id }) => !before.has(id))
    .map((line) => ({ ...line, ...readFigures(line) }));
  const removedItemIds = [...before.keys()].filter((id) => !typed.lines.some((line) => line.id === id));
  const isEdited =
    Object.keys(header).length > 0 || items.length > 0 || newItems.length > 0 || removedItemIds.length > 0;
  return isEdited ? { header, items, newItems, removedItemIds } : null;
}

/** Of a line that somebody else has taken out meanwhile, nothing can be changed, and it needs no taking out. */
export function layEditsOver(
  { items }: Pick<PurchaseOrder, 'items'>,
  { items: changed = [], removedItemIds = [], ...edits }: PurchaseOrderEdits,
  { lines }: PurchaseOrderForm,
): PurchaseOrderEdits {
  const isThere = (lineId: string) => items.some(({ id }) => id === lineId);
  const gone = lines.find(({ id }) => !isThere(id) && changed.some(({ itemId }) => itemId === id));
  if (gone) {
    refuseErrors({
      lines: `${gone.productName} já saiu do pedido em outra janela ou aparelho. Exclua o item para salvar o resto.`,
    });
  }
  return { ...edits, items: changed, removedItemIds: removedItemIds.filter(isThere) };
}

function listLineChanges(
  opened: PurchaseOrderLineForm,
  typed: PurchaseOrderLineForm,
): PurchaseOrderItemChanges {
  const changes: PurchaseOrderItemChanges = {};
  if (typed.unit !== opened.unit) changes.unit = typed.unit;
  const [before, after] = [readFigures(opened), readFigures(typed)];
  for (const field of PURCHASE_ORDER_ITEM_FIGURES)
    if (before[field] !== after[field]) changes[field] = after[field];
  return changes;
}

/** A proposed price goes with its unit: left to a box, that of one piece went to the supplier. What was typed stays. */
export function changeLineUnit(
  { unit: before, unitCost }: Pick<PurchaseOrderLineForm, 'unit' | 'unitCost'>,
  unit: string,
  product: Product,
  firstProposed?: string,
): Pick<PurchaseOrderLineForm, 'unit' | 'unitCost'> {
  const isProposed = [proposeCost(product, before), firstProposed].includes(unitCost);
  return { unit, unitCost: isProposed ? proposeCost(product, unit) : unitCost };
}

/** With which price a line was recommended, until somebody edits it: an invoice may have told the product another since. */
export function readProposedCost(
  { items, auditTrail }: Pick<PurchaseOrder, 'items' | 'auditTrail'>,
  lineId: string,
): string | undefined {
  const line = items.find(({ id, recommendationSnapshot }) => id === lineId && recommendationSnapshot);
  const isEdited = auditTrail.some(
    ({ itemId, field }) => itemId === lineId && isOneOf(['unit', 'unitCost'], field),
  );
  return line && !isEdited ? formatCostInput(line.unitCost) : undefined;
}

/** Nothing for a box of which nobody knows how much it holds. */
function proposeCost(product: Product, unit: string): string {
  const cost = resolveSuggestedUnitCost(product);
  const count = stockedPer(normalizeUnit(unit), product) ?? 0;
  return formatCostInput(count === 1 ? cost : roundMoney(cost * count));
}

function readFigures(line: Pick<PurchaseOrderLineForm, (typeof PURCHASE_ORDER_ITEM_FIGURES)[number]>) {
  return {
    quantityOrdered: parseMoneyInput(line.quantityOrdered),
    unitCost: parseMoneyInput(line.unitCost),
    discountAmount: parseMoneyInput(line.discountAmount),
  };
}

/** "12,3,4" would be ordered, or stocked, as something else than was meant. */
export function refuseWrongFigures({ lines, receipts }: Pick<PurchaseOrderForm, 'lines' | 'receipts'>): void {
  const quantities = lines.map(({ id, productName, quantityOrdered }) => ({
    [`Quantidade de ${productName}`]: quantityOrdered,
    [`Quantidade recebida de ${productName}`]: receipts[id] ?? '',
  }));
  const amounts = lines.map(({ productName, unitCost, discountAmount }) => ({
    [`Custo unitário de ${productName}`]: unitCost,
    [`Desconto de ${productName}`]: discountAmount,
  }));
  refuseErrors({ lines: findNoNumber(quantities) ?? findNoNumber(amounts, { isAmount: true }) });
}

/** The order as it would be saved, for its totals. */
export function previewPurchaseOrder(order: PurchaseOrder, { lines }: PurchaseOrderForm): PurchaseOrder {
  const items = lines.map((line) =>
    buildPurchaseOrderItem({ ...line, ...readFigures(line) }, order.updatedAt),
  );
  return recalculatePurchaseOrderTotals({ ...order, items });
}

export function readReceipts(receipts: PurchaseOrderForm['receipts']): PurchaseReceipt[] {
  return Object.entries(receipts)
    .filter(([, typed]) => isNonBlankText(typed))
    .map(([itemId, typed]) => ({ itemId, receivedQuantity: parseMoneyInput(typed) }));
}

/**
 * Three more boxes, typed where six had arrived, would leave three; one more, typed over the first, would be none; and
 * twenty more, typed over eighteen, only two.
 */
export function describeDoubtfulReceipts(
  { items }: Pick<PurchaseOrder, 'items'>,
  receipts: readonly PurchaseReceipt[],
): string {
  const write = formatQuantityPtBr;
  const counts = new Map(receipts.map(({ itemId, receivedQuantity }) => [itemId, receivedQuantity]));
  return items
    .flatMap(({ id, productName, quantityOrdered, quantityReceived: before, status }) => {
      const count = counts.get(id) ?? Infinity;
      // More than was ordered has hardly come: what completes a line needs no question.
      const isDoubtful =
        count > before ? before + count <= quantityOrdered : count < before || count < quantityOrdered;
      if (before === 0 || status === 'cancelled' || !isDoubtful) return [];
      const total =
        count === before ? `continua ${write(count)}` : `passará de ${write(before)} para ${write(count)}`;
      const sum = count > 0 ? ` Se chegaram mais ${write(count)}, informe ${write(before + count)}.` : '';
      return [`${productName}: o total recebido ${total}.${sum}`];
    })
    .join(' ');
}

/** The dialog that adds a product. */
export interface PurchaseOrderItemForm extends Record<(typeof PURCHASE_ORDER_ITEM_FIGURES)[number], string> {
  productId: string;
}

export const EMPTY_ITEM_FORM: PurchaseOrderItemForm = {
  productId: '',
  quantityOrdered: '1',
  unitCost: '0',
  discountAmount: '0',
};

export function validatePurchaseOrderItemForm(
  form: PurchaseOrderItemForm,
  products: readonly Pick<Product, 'id'>[],
): Partial<Record<keyof PurchaseOrderItemForm, string>> {
  const { quantityOrdered, unitCost, discountAmount } = readFigures(form);
  const isKnown = products.some(({ id }) => id === form.productId);
  const isTooMuch = quantityOrdered > 0 && discountAmount > quantityOrdered * unitCost;
  return presentFields({
    productId: isKnown ? null : 'Selecione um produto ativo do catálogo.',
    quantityOrdered:
      isNumberText(form.quantityOrdered) && quantityOrdered > 0
        ? null
        : 'Informe uma quantidade maior que zero.',
    unitCost: isNumberText(form.unitCost, { isAmount: true })
      ? null
      : 'Informe um valor unitário igual ou maior que zero.',
    discountAmount:
      (!isNumberText(form.discountAmount, { isAmount: true }) &&
        'Informe um desconto igual ou maior que zero.') ||
      (isTooMuch && 'O desconto não pode ser maior que o subtotal do item.') ||
      null,
  });
}

export function itemFormToLine(form: PurchaseOrderItemForm, product: Product): PurchaseOrderLineForm {
  return {
    ...form,
    id: createId('po-item'),
    productName: product.name,
    productCode: product.code,
    unit: orderUnitOf(product),
    notes: '',
  };
}
