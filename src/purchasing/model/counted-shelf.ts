import { isOneMistyped } from '@/catalog/model/mistyped-costs.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { formatQuantityPtBr, STOCK_QUANTITY_EPSILON, sumQuantities } from '@/catalog/model/quantity.ts';
import { computeLotWeightedUnitCost } from '@/catalog/model/sale-units.ts';
import { applyManualStockAdjustment, numberFoundLot } from '@/catalog/model/stock-adjustment.ts';
import {
  buildManualAdjustmentMovement,
  hasFoundNothing,
  readCountedChange,
} from '@/catalog/model/stock-movements.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { PurchaseDocument } from './document.ts';
import { findLots } from './line-correction.ts';
import { countEntered } from './purchase-movements.ts';

interface CorrectedInvoice {
  document: PurchaseDocument;
  /** With what it says by now that it brought. */
  products: readonly Product[];
  /** What it had moved before. */
  entered: readonly InventoryMovement[];
  /** What the correction changes of that, or adds. */
  corrected: readonly InventoryMovement[];
  /** What people have typed over the stock of these products, whenever that was. */
  counts: readonly InventoryMovement[];
  now: string;
}

/** Of one product. */
interface CorrectedGoods extends Omit<CorrectedInvoice, 'products'> {
  product: Product;
}

interface CountedGoods {
  product: Product;
  movements: InventoryMovement[];
  notice: string;
}

/**
 * Somebody who counted the shelf once the goods lay there has counted them, too: 390 gloves stay 390 when their four boxes,
 * entered as four, turn out to hold a hundred each.
 */
export function keepCounts({ products, ...invoice }: CorrectedInvoice) {
  const counted = products.map((product) => {
    const ofProduct = (moved: readonly InventoryMovement[]) =>
      moved.filter(({ productId }) => productId === product.id);
    return keepCount({
      ...invoice,
      product,
      entered: ofProduct(invoice.entered),
      corrected: ofProduct(invoice.corrected),
      counts: ofProduct(invoice.counts),
    });
  });
  return {
    products: products.map((product, place) => counted[place]?.product ?? product),
    movements: counted.flatMap((goods) => goods?.movements ?? []),
    notices: counted.flatMap((goods) => goods?.notice ?? []),
  };
}

/**
 * What several devices moved back to keep one count, each for its own correction of the invoice. Other counts only know of
 * what their device did: they don't hold once another's is added.
 */
export function listKeptCounts(
  counts: readonly InventoryMovement[],
  entered: readonly InventoryMovement[],
): InventoryMovement[] {
  return counts.filter(({ productId, occurredAt }) => {
    const ofProduct = (moved: readonly InventoryMovement[]) =>
      moved.filter((each) => each.productId === productId);
    const kept = ofProduct(counts).map((count) => count.occurredAt);
    const corrected = ofProduct(entered)
      .filter(({ movementType }) => movementType === 'ADJUSTMENT')
      .map((correction) => correction.occurredAt);
    return corrected.includes(occurredAt) && corrected.every((time) => kept.includes(time));
  });
}

/**
 * Of an invoice that is reversed, or is entered anew after that: its goods may have gone back to the supplier, or lain there
 * all the time, and only the shelf tells.
 */
export function askForCounts(
  products: readonly Product[],
  entered: readonly InventoryMovement[],
  counts: readonly InventoryMovement[],
): string[] {
  const ofProduct = (moved: readonly InventoryMovement[], { id }: Product) =>
    moved.filter(({ productId }) => productId === id);
  return products
    .filter((product) => listCountsSince(ofProduct(entered, product), ofProduct(counts, product)).length > 0)
    .map(askForCount);
}

const describeCount = ({ name }: Product) => `O estoque de ${name} foi contado depois desta nota`;
const askForCount = (product: Product) => `${describeCount(product)}: confira a quantidade.`;

/** Those that were made with the goods on the shelf. */
function listCountsSince(entered: readonly InventoryMovement[], counts: readonly InventoryMovement[]) {
  const cameAt = entered.find(({ movementType }) => movementType === 'IN')?.occurredAt;
  return counts.filter(({ occurredAt }) => cameAt !== undefined && occurredAt > cameAt);
}

/** Null where nobody counted them since they came. */
function keepCount(goods: CorrectedGoods): CountedGoods | null {
  const { document, product, entered, now } = goods;
  const difference = countEntered(
    goods.corrected.filter(({ movementType }) => movementType === 'ADJUSTMENT'),
  );
  const since = listCountsSince(entered, goods.counts);
  const change = sumQuantities(since.map(readCountedChange));
  const last = since.toSorted((a, b) => compareCodeUnits(a.occurredAt, b.occurredAt)).at(-1);
  if (!last || Math.abs(difference) < STOCK_QUANTITY_EPSILON || change === 0) return null;
  // Where no box was left, no glove was.
  if (!hasFoundNothing(last) && isCountedByBox(change, difference, countEntered(entered))) {
    return { product, movements: [], notice: askForCount(product) };
  }

  const { stockQuantity: previousStock, batches } = product;
  const foundLot = numberFoundLot(product.id);
  const isFound = difference > 0 && batches.some(({ batchNumber }) => batchNumber === foundLot);
  // What the count found is what the invoice brings now: it lies there with its lot and its cost.
  const adjusted = applyManualStockAdjustment(
    product,
    previousStock - difference,
    now,
    product.lastCost,
    isFound ? foundLot : '',
  );
  const kept = valueFoundGoods(adjusted.product, goods);
  const { stockQuantity: nextStock } = kept;
  const operation = {
    product: kept,
    occurredAt: now,
    correlationId: `manual-adjustment:${product.id}:${now}`,
    previousStock,
    nextStock,
  };
  const reason = `Contagem posterior à entrada ${document.documentKey}, corrigida agora`;
  return {
    product: kept,
    movements: adjusted.allocations.map((allocation) =>
      buildManualAdjustmentMovement(allocation, reason, operation),
    ),
    notice: `${describeCount(product)} e continua em ${formatQuantityPtBr(nextStock)} ${product.stockUnit}.`,
  };
}

/** Four boxes of which one was gone, and somebody typed 3: those are no three gloves. */
function isCountedByBox(change: number, difference: number, entered: number): boolean {
  return isOneMistyped(entered + difference, entered) && change / difference < 1 / 8;
}

/** Counted at what a box was thought to cost, they are gloves of the invoice, also those that visits used. */
function valueFoundGoods(product: Product, { document, entered, corrected, now }: CorrectedGoods): Product {
  const found = product.batches.find(({ batchNumber }) => batchNumber === numberFoundLot(product.id));
  const mistyped = entered.find(
    ({ movementType, unitCost }) => movementType === 'IN' && unitCost === found?.unitCost,
  );
  const entry = corrected.find(({ id }) => id === mistyped?.id);
  if (!found || !entry) return product;
  const { batchNumber, unitCost } = found;
  const [home] = findLots(product.batches, document, entry.batchNumber);
  const batches = product.batches.map((lot) => {
    if (lot.batchNumber === batchNumber && lot.unitCost === unitCost)
      return { ...lot, unitCost: entry.unitCost, updatedAt: now };
    return lot === home ? { ...lot, formerNumbers: [...(lot.formerNumbers ?? []), batchNumber] } : lot;
  });
  return { ...product, batches, avgCost: computeLotWeightedUnitCost({ batches }) || entry.unitCost };
}
