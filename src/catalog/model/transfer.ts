/*
 * Plans the move of a quantity of one product between two places and returns the lots as they
 * would stand, without saving anything. planStockTransfer checks the request, lets
 * coverLotsBelowZero settle what was already used at the destination, then empties the source lots
 * in order of use while putDown adds the goods at the other end. Refusals come back as values with
 * a text for the user, not as exceptions.
 */
import { localDateOf } from '@/lib/dates.ts';
import { compareBatchesFefo } from './fefo.ts';
import { resolveBatchLocationId } from './locations.ts';
import { coverLotsBelowZero } from './lots-below-zero.ts';
import { positiveOrZero, roundQuantity, STOCK_QUANTITY_EPSILON, sumQuantities } from './quantity.ts';
import { isCostKnown, weightedAverageCost } from './sale-units.ts';
import type { ProductBatch } from './stock-types.ts';

export interface StockTransfer {
  batches: readonly ProductBatch[];
  fromLocationId: string;
  toLocationId: string;
  quantity: number;
  now: string;
}

/** What one lot gave to a transfer. */
export interface StockTransferLine {
  batchNumber: string;
  /**
   * All that left the source lot, including any part that only made up for a lot below zero.
   */
  quantity: number;
  expiryDate: string;
  unitCost: number;
}

export type StockTransferResult =
  | { ok: false; error: string }
  | { ok: true; batches: ProductBatch[]; transferredQuantity: number; lines: StockTransferLine[] };

/** What lies at a place, reserved stock included: a transfer moves that as well. */
export function availableQuantityAtLocation(batches: readonly ProductBatch[], locationId: string): number {
  // A lot below zero counts as nothing here: 5 and -2 give 5, not 3.
  return sumQuantities(
    batches
      .filter((batch) => resolveBatchLocationId(batch) === locationId)
      .map((batch) => Math.max(0, batch.quantity)),
  );
}

/** The lots of a product as they stand after the transfer, or the refusal as the user reads it. */
export function planStockTransfer(transfer: StockTransfer): StockTransferResult {
  const from = transfer.fromLocationId.trim();
  const to = transfer.toLocationId.trim();
  // A missing or negative quantity becomes 0 and is refused below.
  const quantity = roundQuantity(positiveOrZero(transfer.quantity));
  if (!from || !to) return refuse('Informe os locais de origem e destino.');
  if (from === to) return refuse('Os locais de origem e destino devem ser diferentes.');
  if (quantity <= STOCK_QUANTITY_EPSILON) return refuse('Informe uma quantidade válida para transferir.');
  const available = availableQuantityAtLocation(transfer.batches, from);
  if (roundQuantity(quantity - available) > STOCK_QUANTITY_EPSILON) {
    return refuse(`Quantidade indisponível no local de origem (disponível: ${available}).`);
  }

  // Sold from the car before anybody noted that they lay there.
  const covered = coverLotsBelowZero({ ...transfer, quantity, locationId: to, occurredAt: transfer.now });
  const { batches } = covered;
  const lines: StockTransferLine[] = [];
  let remaining = quantity;
  // The part that covering used up, which leaves the source but mustn't be put down again. Moving
  // 10 with 3 covered, a first lot of 4 puts down 1 and a second gives its 6: 7 arrive.
  let sold = roundQuantity(quantity - covered.remaining);
  for (const source of batchesToEmpty(batches, from, transfer.now)) {
    const moved = Math.min(source.quantity, remaining);
    if (moved <= STOCK_QUANTITY_EPSILON) continue;
    remaining = roundQuantity(remaining - moved);
    source.quantity = roundQuantity(source.quantity - moved);
    source.updatedAt = transfer.now;
    // Has to be worked out before sold is lowered by the same lot on the next line.
    const unsold = roundQuantity(Math.max(0, moved - sold));
    sold = roundQuantity(Math.max(0, sold - moved));
    if (unsold > 0) putDown(batches, source, unsold, to, transfer.now);
    const { batchNumber, expiryDate, unitCost } = source;
    lines.push({ batchNumber, quantity: moved, expiryDate, unitCost });
  }
  // The earlier check read the lots before covering, this one sees what they really gave. The
  // half-moved list is dropped with the refusal.
  if (remaining > STOCK_QUANTITY_EPSILON) {
    return refuse('Não foi possível alocar a quantidade nos lotes do local de origem.');
  }
  return { ok: true, batches, transferredQuantity: quantity, lines };
}

/**
 * Filtering makes a new list, so sorting leaves the order of batches alone. The lots in it are the
 * same objects, which is how the caller's changes reach the result.
 */
function batchesToEmpty(batches: readonly ProductBatch[], locationId: string, now: string): ProductBatch[] {
  const today = localDateOf(now);
  return batches
    .filter(
      (batch) => resolveBatchLocationId(batch) === locationId && batch.quantity > STOCK_QUANTITY_EPSILON,
    )
    .sort((a, b) => compareBatchesFefo(a, b, today));
}

function putDown(
  batches: ProductBatch[],
  source: ProductBatch,
  quantity: number,
  locationId: string,
  now: string,
): void {
  // Number and expiry date must both match: goods with another date stay a lot of their own.
  const sameLot = batches.find(
    (batch) =>
      resolveBatchLocationId(batch) === locationId &&
      batch.batchNumber === source.batchNumber &&
      batch.expiryDate === source.expiryDate,
  );
  if (sameLot) {
    // At the cost of those that lie there, what the goods were bought for would leave the stock's value on the way.
    if (isCostKnown(source) && (isCostKnown(sameLot) || sameLot.quantity <= 0)) {
      const { unitCost } = source;
      // The average needs the quantity from before the goods arrive, so this must come before the
      // quantity is raised.
      sameLot.unitCost = weightedAverageCost(sameLot.quantity, sameLot.unitCost, quantity, unitCost);
      if (source.isFree) sameLot.isFree = true;
    }
    sameLot.quantity = roundQuantity(sameLot.quantity + quantity);
    sameLot.updatedAt = now;
    return;
  }
  // The new lot inherits the source's details but not its id, which would otherwise stand for two
  // lots. It starts without reservations.
  const { id: _sourceId, ...lot } = source;
  batches.push({ ...lot, locationId, quantity, reservedQuantity: 0, createdAt: now, updatedAt: now });
}

function refuse(error: string): StockTransferResult {
  return { ok: false, error };
}
