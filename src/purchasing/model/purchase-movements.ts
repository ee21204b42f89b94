import { createEmptyInventoryMovement } from '@/catalog/model/movements.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { formatQuantityPtBr, roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { createId } from '@/lib/ids.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { roundTo } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';

const WAYS = ['IN', 'REVERSAL', 'ADJUSTMENT'] as const;

interface MovedLine {
  document: PurchaseDocument;
  item: PurchaseDocumentItem;
  product: Pick<Product, 'id' | 'name'>;
  batchNumber: string;
  now: string;
}

export function buildPurchaseInMovement(line: MovedLine): InventoryMovement {
  const { document, item, product } = line;
  const origin = document.origin === 'manual' ? 'manual' : 'NF-e';
  return {
    ...buildMovement(line),
    movementType: 'IN',
    sourceItemId: `${document.documentKey}:${item.lineNumber}`,
    note: `Entrada de compras ${origin} ${document.documentKey}.`,
    idempotencyKey: purchaseMovementKey(document, item, product.id),
  };
}

export function buildPurchaseReversalMovement(line: MovedLine): InventoryMovement {
  const { document, item, product } = line;
  return {
    ...buildMovement(line),
    movementType: 'REVERSAL',
    sourceItemId: `${document.documentKey}:${item.lineNumber}:REVERSAL`,
    note: `Estorno compensatório do documento ${document.documentKey}.`,
    idempotencyKey: purchaseMovementKey(document, item, product.id, 'REVERSAL'),
  };
}

/**
 * What a line's goods are now more or fewer than before. The entry keeps its quantity: whoever corrects it on another
 * device at the same time moves goods too, and only the sum of all movements tells what lies on the shelf.
 */
export function buildPurchaseCorrectionMovement(line: MovedLine & { quantity: number }): InventoryMovement {
  const { document, item, product, quantity } = line;
  const movement = buildMovement(line);
  return {
    ...movement,
    movementType: 'ADJUSTMENT',
    quantity,
    sourceItemId: `${document.documentKey}:${item.lineNumber}`,
    note: `Correção da entrada de compras ${document.documentKey}: ${quantity > 0 ? '+' : ''}${formatQuantityPtBr(quantity)}.`,
    idempotencyKey: `${purchaseMovementKey(document, item, product.id, 'ADJUSTMENT')}:${movement.id}`,
  };
}

/** What the goods of one line have moved, on whichever device. */
export function listMovementsOfLine(
  movements: readonly InventoryMovement[],
  document: Pick<PurchaseDocument, 'documentKey'>,
  item: Pick<PurchaseDocumentItem, 'lineNumber'>,
  productId: string,
): InventoryMovement[] {
  const keys = WAYS.map((way) => purchaseMovementKey(document, item, productId, way));
  return movements.filter(({ idempotencyKey }) => keys.some((key) => idempotencyKey.startsWith(key)));
}

/** How much of its goods is in stock, or was used from it. */
export function countEntered(movements: readonly InventoryMovement[]): number {
  return sumQuantities(
    movements.map(({ movementType, quantity }) => (movementType === 'REVERSAL' ? -quantity : quantity)),
  );
}

/** Those of lines that brought their goods at this time or after it, whenever they were corrected. */
export function listEnteredSince(
  movements: readonly InventoryMovement[],
  occurredAt: string,
): InventoryMovement[] {
  const entries = movements.filter((each) => each.movementType === 'IN' && each.occurredAt >= occurredAt);
  const lines = entries.map(({ idempotencyKey }) => idempotencyKey.slice(0, -'IN'.length));
  return movements.filter(({ idempotencyKey }) => lines.some((line) => idempotencyKey.startsWith(line)));
}

/** What one piece of them cost, but for those that went back; undefined where none are left. */
export function costOfEntries(movements: readonly InventoryMovement[]): number | undefined {
  const standing = listStandingEntries(movements);
  const quantity = sumQuantities(standing.map((entry) => entry.quantity));
  const amount = standing.reduce((sum, entry) => sum + entry.quantity * entry.unitCost, 0);
  return quantity > 0 ? roundTo(amount / quantity, 4) : undefined;
}

/** What was paid for those that came in last, but for free ones and those that went back. */
export function lastPaidCost(movements: readonly InventoryMovement[]): number | undefined {
  const paid = listStandingEntries(movements).filter(
    ({ quantity, unitCost }) => quantity > 0 && unitCost > 0,
  );
  // One invoice may bring ten bottles, and an eleventh for a cent.
  return paid.sort((a, b) => compareCodeUnits(a.occurredAt, b.occurredAt) || a.unitCost - b.unitCost).at(-1)
    ?.unitCost;
}

function listStandingEntries(movements: readonly InventoryMovement[]) {
  const entries = movements.filter(({ movementType }) => movementType === 'IN');
  return entries.map(({ idempotencyKey, unitCost, occurredAt }) => {
    const line = idempotencyKey.slice(0, -'IN'.length);
    const quantity = countEntered(movements.filter((each) => each.idempotencyKey.startsWith(line)));
    return { unitCost, occurredAt, quantity };
  });
}

/** By it a line's goods are found again: they come in once, however often the invoice is finalized. */
export function purchaseMovementKey(
  { documentKey }: Pick<PurchaseDocument, 'documentKey'>,
  { lineNumber }: Pick<PurchaseDocumentItem, 'lineNumber'>,
  productId: string,
  way: (typeof WAYS)[number] = 'IN',
): string {
  return `purchase:${documentKey}:${lineNumber}:${productId}:${way}`;
}

function buildMovement({ document, item, product, batchNumber, now }: MovedLine): InventoryMovement {
  const { documentKey, aggregateId, correlationId } = document;
  return {
    ...createEmptyInventoryMovement(),
    id: createId('inventory-movement'),
    productId: product.id,
    productName: product.name,
    batchNumber,
    quantity: roundQuantity(item.quantityStock),
    unitCost: roundTo(item.realUnitCost, 4),
    sourceType: document.origin === 'manual' ? 'purchase_manual' : 'xml_import',
    sourceId: documentKey,
    sourceDocumentId: documentKey,
    documentoEntradaId: documentKey,
    aggregateId: aggregateId || documentKey,
    correlationId,
    occurredAt: now,
    createdAt: now,
    updatedAt: now,
  };
}
