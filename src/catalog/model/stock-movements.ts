/*
 * Builds the stock ledger's entries for manual adjustments, write-offs and transfers, and leaves
 * storing them to the caller. Each builder works out the fields of its own kind of movement from
 * one lot's share, and buildMovement adds what the movements of an operation have in common.
 * Quantities go in without a sign. The idempotency keys are made from the operation's own data, so
 * building the same movement again gives the same key.
 */
import { createId } from '@/lib/ids.ts';
import type { FefoAllocation } from './fefo.ts';
import { DEFAULT_STOCK_LOCATION_ID } from './locations.ts';
import { createEmptyInventoryMovement } from './movements.ts';
import type { Product } from './product-record.ts';
import { roundQuantity } from './quantity.ts';
import { getProductUnitCost } from './sale-units.ts';
import type { InventoryMovement } from './stock-types.ts';
import { WRITE_OFF_REASON_LABELS, type WriteOffReason } from './stock-vocabulary.ts';
import type { StockTransferLine } from './transfer.ts';

/** What all movements of one operation share. */
interface StockOperation {
  /** As it stands after the operation. */
  product: Product;
  occurredAt: string;
  /**
   * Part of a transfer's idempotency keys: a repeated transfer has to bring the same value to be
   * recognised as the same.
   */
  correlationId: string;
}

/**
 * The stock before and after, quoted in the notes. For a manual adjustment the two also decide the
 * direction.
 */
interface StockCount extends StockOperation {
  previousStock: number;
  nextStock: number;
}

export interface StockTransferRoute extends StockOperation {
  fromLocationId: string;
  toLocationId: string;
}

export function buildManualAdjustmentMovement(
  allocation: Pick<FefoAllocation, 'batchNumber' | 'quantity' | 'locationId'>,
  reason: string,
  count: StockCount,
): InventoryMovement {
  const { product, occurredAt, previousStock, nextStock } = count;
  const { batchNumber, quantity } = allocation;
  // The direction comes from the two stock figures, not from the allocation. From 10 to 7 with 3
  // allocated, the change is -3: the movement holds 3, the note says "saída" and the key ends in
  // -3. Equal figures count as an entry.
  const change = roundQuantity(nextStock >= previousStock ? quantity : -quantity);
  return buildMovement(count, {
    movementType: 'ADJUSTMENT',
    sourceType: 'manual_adjustment',
    batchNumber,
    quantity: Math.abs(change),
    ...placeOutside(allocation),
    unitCost: getProductUnitCost(product),
    note: `Ajuste manual de estoque (${change >= 0 ? 'entrada' : 'saída'}). Motivo: ${reason.trim()}. Saldo anterior: ${previousStock}. Saldo posterior: ${nextStock}.`,
    idempotencyKey: `manual-adjustment:${product.id}:${batchNumber}:${occurredAt}:${change}`,
  });
}

/** Whether somebody has looked at the shelf since: typed over its stock, or wrote off what was miscounted. */
export function isCountedSince(counts: readonly InventoryMovement[], moment: string): boolean {
  // The times are compared as text, which holds only while both are written in the same format. A
  // count at exactly the given moment doesn't count as later.
  return counts.some(
    ({ sourceType, reasonCode, occurredAt }) =>
      (sourceType === 'manual_adjustment' || reasonCode === 'count') && occurredAt > moment,
  );
}

export function buildWriteOffMovement(
  allocation: Pick<FefoAllocation, 'batchNumber' | 'quantity' | 'locationId'>,
  { reasonCode, note, locationId }: { reasonCode: WriteOffReason; note: string; locationId: string },
  count: StockCount,
): InventoryMovement {
  const { product, occurredAt, previousStock, nextStock } = count;
  const { batchNumber } = allocation;
  // The sign is dropped: that stock was lost is told by the source type, not by the quantity.
  const quantity = Math.abs(roundQuantity(allocation.quantity));
  // A place given with the write-off goes before that of the allocation, which is used only when
  // none is given.
  return buildMovement(count, {
    movementType: 'ADJUSTMENT',
    sourceType: 'write_off',
    batchNumber,
    quantity,
    reasonCode,
    ...(locationId ? { locationId } : placeOutside(allocation)),
    unitCost: getProductUnitCost(product),
    note: `Baixa de estoque — ${WRITE_OFF_REASON_LABELS[reasonCode]}. Lote: ${batchNumber || 's/lote'}. Qtd: ${quantity}. Saldo anterior: ${previousStock}. Saldo posterior: ${nextStock}.${note && ` Obs.: ${note}`}`,
    idempotencyKey: `write-off:${product.id}:${batchNumber}:${occurredAt}:${quantity}`,
  });
}

/** Counted anew, goods that were missed find their way back to the car. What names no place lies in the clinic. */
function placeOutside({ locationId }: Pick<FefoAllocation, 'locationId'>) {
  return locationId === DEFAULT_STOCK_LOCATION_ID ? {} : { locationId };
}

/** The exit, then the entry. */
export function buildTransferMovements(
  line: StockTransferLine,
  route: StockTransferRoute,
): [InventoryMovement, InventoryMovement] {
  const { product, correlationId, fromLocationId, toLocationId } = route;
  const { batchNumber, unitCost } = line;
  const quantity = Math.abs(roundQuantity(line.quantity));
  // Shared by both halves, so that exit and entry can't differ in lot, quantity or cost.
  const moved = { sourceType: 'transfer', batchNumber, quantity, unitCost } as const;
  const describe = (way: string) =>
    `Transferência (${way}). Lote: ${batchNumber || 's/lote'}. Qtd: ${quantity}.`;
  // The prefixes keep the two keys apart, as product, lot and correlation id are the same in both.
  // Only the entry names where the goods came from.
  return [
    buildMovement(route, {
      ...moved,
      movementType: 'OUT',
      locationId: fromLocationId,
      note: describe('saída'),
      idempotencyKey: `transfer-out:${product.id}:${batchNumber}:${correlationId}`,
    }),
    buildMovement(route, {
      ...moved,
      movementType: 'IN',
      locationId: toLocationId,
      fromLocationId,
      note: describe('entrada'),
      idempotencyKey: `transfer-in:${product.id}:${batchNumber}:${correlationId}`,
    }),
  ];
}

function buildMovement(
  { product, occurredAt, correlationId }: StockOperation,
  fields: Partial<InventoryMovement> & Pick<InventoryMovement, 'batchNumber'>,
): InventoryMovement {
  // The order of the spreads matters: the empty movement supplies defaults, the operation fills in
  // the shared fields, and the builder's own fields come last and win. The lot number doubles as
  // the source item, and all three times are that of the operation.
  return {
    ...createEmptyInventoryMovement(),
    id: createId('inventory-movement'),
    productId: product.id,
    productName: product.name,
    sourceId: product.id,
    aggregateId: product.id,
    sourceItemId: fields.batchNumber,
    correlationId,
    occurredAt,
    createdAt: occurredAt,
    updatedAt: occurredAt,
    ...fields,
  };
}
