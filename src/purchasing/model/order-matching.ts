/*
 * Holds an invoice against the purchase order it names and writes the verdict into the document's
 * order link. When the order has usable lines, both sides are summed per product and each product
 * is judged on its amount; otherwise only the invoice total is held against the total the link
 * expects. Both paths end in withOutcome, which alone sets the status. Passed-in documents, links
 * and orders are never changed: each step returns new objects, and only the groups built here are
 * updated in place.
 */
import { roundMoney, toCents } from '@/lib/money.ts';
import { finiteNumberOr, roundTo } from '@/lib/values.ts';
import type { PurchaseDocument, PurchaseOrderLink } from './document.ts';
import type { PurchaseOrder, PurchaseOrderItem } from './order.ts';

interface MatchTolerance {
  amountAbsolute: number;
  /** A share: 0.05 for five percent. */
  amountPercent: number;
}

export const PURCHASE_ORDER_MATCH_TOLERANCE: Readonly<MatchTolerance> = {
  amountAbsolute: 0.01,
  amountPercent: 0,
};

interface InvoicedLine {
  productId: string;
  productName: string;
  /** In stock units, as the order's. */
  quantity: number;
  /**
   * Per stock unit, because groupByProduct multiplies it by quantity to get the billed amount.
   */
  unitCost: number;
}

type OrderedItem = Pick<
  PurchaseOrderItem,
  'productId' | 'productName' | 'quantityOrdered' | 'quantityReceived' | 'totalAmount'
>;

interface PurchaseOrderMatchLine {
  productId: string;
  productName: string;
  /**
   * Only 'divergent' and 'not_ordered' make the whole result divergent.
   */
  status: 'matched' | 'divergent' | 'not_ordered' | 'not_invoiced';
  quantityOrdered: number;
  quantityReceived: number;
  quantityInvoiced: number;
  amountOrdered: number;
  amountInvoiced: number;
  /**
   * Invoiced minus ordered, so a positive figure means the invoice bills more than the order.
   */
  amountDelta: number;
  /**
   * Stands beside the status without affecting it: a line can be 'matched' on its amount and still
   * have this set.
   */
  billedBeyondReceived: boolean;
  reason: string;
}

export interface PurchaseOrderMatchResult {
  status: 'matched' | 'divergent';
  lines: PurchaseOrderMatchLine[];
  divergentLineCount: number;
  /**
   * Counts products not yet invoiced too. With 100 and 50 ordered and only the 100 invoiced,
   * amountDeltaTotal is -50 while the status is still 'matched'.
   */
  amountOrderedTotal: number;
  amountInvoicedTotal: number;
  amountDeltaTotal: number;
  reasons: string[];
}

/** The link as the reviewer begins it. */
function createPurchaseOrderLink(document: PurchaseDocument): PurchaseOrderLink {
  return {
    purchaseOrderNumber: '',
    supplierDocumentDigits: document.supplierDocumentDigits,
    expectedTotalAmount: document.totals.totalAmount,
    toleranceQuantity: 0,
    tolerancePrice: 0,
    toleranceTotal: 0,
    matched: false,
    approvedOverride: false,
    overrideReason: '',
    status: 'NOT_LINKED',
    divergenceReason: '',
  };
}

export function changeOrderLink(
  document: PurchaseDocument,
  patch: Partial<PurchaseOrderLink>,
): PurchaseOrderLink {
  // The patch is spread last, so an override sent together with a new order number survives the
  // reset. Matched and status stay as they were until evaluatePurchaseOrderLink runs on the
  // changed link.
  return {
    ...(document.purchaseOrderLink ?? createPurchaseOrderLink(document)),
    // Somebody accepted what differed from the order that was named before.
    ...(patch.purchaseOrderNumber !== undefined && { approvedOverride: false, overrideReason: '' }),
    ...patch,
  };
}

/** Compares the invoice with the order that it names. It only reads the order. */
export function evaluatePurchaseOrderLink(
  document: PurchaseDocument,
  order: PurchaseOrder | undefined,
): PurchaseOrderLink | null {
  const link = document.purchaseOrderLink;
  if (!link?.purchaseOrderNumber.trim()) return null;
  // A missing or deleted order, or one whose lines are all cancelled, leaves this empty and so
  // falls back to comparing totals.
  const items = order && !order.deletedAt ? order.items.filter(({ status }) => status !== 'cancelled') : [];
  return items.length > 0 ? compareLines(document, link, items) : compareTotals(document, link);
}

export function matchPurchaseOrderLines(
  items: readonly OrderedItem[],
  invoiced: readonly InvoicedLine[],
  tolerance: MatchTolerance = PURCHASE_ORDER_MATCH_TOLERANCE,
): PurchaseOrderMatchResult {
  const lines = groupByProduct(items, invoiced).map((group) => judge(group, tolerance));
  // A product missing from the invoice is no divergence, since this invoice may cover just part of
  // the order.
  const divergent = lines.filter(({ status }) => status === 'divergent' || status === 'not_ordered');
  const sum = (field: 'amountOrdered' | 'amountInvoiced') =>
    roundMoney(lines.reduce((total, line) => total + line[field], 0));
  const [amountOrderedTotal, amountInvoicedTotal] = [sum('amountOrdered'), sum('amountInvoiced')];
  return {
    status: divergent.length > 0 ? 'divergent' : 'matched',
    lines,
    divergentLineCount: divergent.length,
    amountOrderedTotal,
    amountInvoicedTotal,
    amountDeltaTotal: roundMoney(amountInvoicedTotal - amountOrderedTotal),
    reasons: divergent.map(({ productName, productId, reason }) => `${productName || productId}: ${reason}`),
  };
}

function compareLines(
  document: PurchaseDocument,
  link: PurchaseOrderLink,
  items: readonly OrderedItem[],
): PurchaseOrderLink {
  // Stock quantity and real unit cost are taken so that both sides count in the same unit.
  const invoiced = document.items.map((item) => ({
    productId: item.productId,
    productName: item.selectedProductName || item.description,
    quantity: item.quantityStock,
    unitCost: item.realUnitCost,
  }));
  // The link's total tolerance is applied to each product by itself: with 5 allowed, two products
  // billed 4 too much both match, though the invoice is 8 over. A tolerance of 0 still leaves the
  // default cent for rounding.
  const amountAbsolute = Math.max(link.toleranceTotal, PURCHASE_ORDER_MATCH_TOLERANCE.amountAbsolute);
  const match = matchPurchaseOrderLines(items, invoiced, { amountAbsolute, amountPercent: 0 });
  return withOutcome(
    { ...link, expectedTotalAmount: match.amountOrderedTotal },
    match.status === 'matched',
    match.reasons.join(' '),
  );
}

/**
 * Compares in cents because decimal fractions aren't exact: 1.10 against 1.00 with 0.10 allowed
 * gives 10 <= 10 and matches, while 1.1 - 1 comes out slightly above 0.1.
 */
function compareTotals(document: PurchaseDocument, link: PurchaseOrderLink): PurchaseOrderLink {
  const [total, expected] = [document.totals.totalAmount, link.expectedTotalAmount];
  return withOutcome(
    link,
    Math.abs(toCents(total) - toCents(expected)) <= toCents(link.toleranceTotal),
    `Total da nota (${total.toFixed(2)}) diverge do esperado (${expected.toFixed(2)}).`,
  );
}

/**
 * A match outranks an override. An approved divergence keeps matched false and its reason, so what
 * was accepted can still be read.
 */
function withOutcome(link: PurchaseOrderLink, matched: boolean, divergence: string): PurchaseOrderLink {
  const approved = link.approvedOverride ? 'APPROVED_WITH_OVERRIDE' : 'DIVERGENT';
  return {
    ...link,
    matched,
    status: matched ? 'MATCHED' : approved,
    divergenceReason: matched ? '' : divergence,
  };
}

type ProductGroup = Omit<
  PurchaseOrderMatchLine,
  'status' | 'amountDelta' | 'billedBeyondReceived' | 'reason'
> & {
  /**
   * Flags rather than quantities tell where a product occurs, so an ordered line with quantity 0
   * still counts as ordered.
   */
  isOrdered: boolean;
  isInvoiced: boolean;
};

/** Lines without a product stand together. */
function groupByProduct(items: readonly OrderedItem[], invoiced: readonly InvoicedLine[]): ProductGroup[] {
  const groups = new Map<string, ProductGroup>();
  const groupOf = ({ productId, productName }: { productId: string; productName: string }) => {
    const group = groups.get(productId) ?? {
      productId,
      productName: '',
      isOrdered: false,
      isInvoiced: false,
      quantityOrdered: 0,
      quantityReceived: 0,
      quantityInvoiced: 0,
      amountOrdered: 0,
      amountInvoiced: 0,
    };
    // The first name that isn't empty stays. Order lines are read before invoice lines, so the
    // order's name wins over the invoice's.
    group.productName ||= productName;
    groups.set(productId, group);
    return group;
  };
  for (const item of items) {
    const group = groupOf(item);
    group.isOrdered = true;
    group.quantityOrdered = addQuantity(group.quantityOrdered, item.quantityOrdered);
    group.quantityReceived = addQuantity(group.quantityReceived, item.quantityReceived);
    group.amountOrdered = roundMoney(group.amountOrdered + finiteNumberOr(item.totalAmount, 0));
  }
  for (const line of invoiced) {
    const group = groupOf(line);
    // Rounded only after it is added to the group's amount, so the cents lost on a line's own
    // product don't pile up first.
    const amount = finiteNumberOr(line.quantity, 0) * finiteNumberOr(line.unitCost, 0);
    group.isInvoiced = true;
    group.quantityInvoiced = addQuantity(group.quantityInvoiced, line.quantity);
    group.amountInvoiced = roundMoney(group.amountInvoiced + amount);
  }
  return [...groups.values()];
}

/**
 * Rounding at each step keeps 0.1 + 0.2 at 0.3, so binary remainders don't build up over many
 * lines. A quantity that isn't finite adds nothing.
 */
function addQuantity(sum: number, quantity: number): number {
  return roundTo(sum + finiteNumberOr(quantity, 0), 4);
}

function judge(group: ProductGroup, tolerance: MatchTolerance): PurchaseOrderMatchLine {
  const { isOrdered, isInvoiced, ...line } = group;
  const amountDelta = roundMoney(line.amountInvoiced - line.amountOrdered);
  // The slack is far smaller than the four decimals that quantities keep: 10.0001 invoiced against
  // 10 received still counts as beyond.
  const billedBeyondReceived = isInvoiced && line.quantityInvoiced > line.quantityReceived + 1e-6;
  const judged = (status: PurchaseOrderMatchLine['status'], reason: string) => ({
    ...line,
    status,
    amountDelta,
    billedBeyondReceived,
    reason,
  });
  // Checked before any tolerance, so a product that nobody ordered is reported however small its
  // amount.
  if (!isOrdered) {
    return judged('not_ordered', 'Produto faturado sem item correspondente no pedido de compra.');
  }
  if (!isInvoiced) return judged('not_invoiced', 'Item do pedido ainda não faturado nesta nota.');
  // With the default tolerance, 100.00 ordered accepts 100.01 invoiced and refuses 100.02.
  const allowed = computeMatchTolerance(line.amountOrdered, tolerance);
  if (Math.abs(amountDelta) <= allowed) {
    return judged('matched', 'Conferido com o pedido dentro da tolerância.');
  }
  const side = amountDelta > 0 ? 'acima' : 'abaixo';
  return judged(
    'divergent',
    `Cobrança ${Math.abs(amountDelta)} ${side} do pedido (tolerância ${roundMoney(allowed)}).`,
  );
}

/**
 * The larger allowance wins; they aren't added. For 200 ordered, 0.01 absolute and a share of
 * 0.05, the result is 10. The 0 keeps negative settings from refusing an exact match.
 */
function computeMatchTolerance(ordered: number, { amountAbsolute, amountPercent }: MatchTolerance): number {
  return Math.max(0, amountAbsolute, Math.abs(ordered) * amountPercent);
}
