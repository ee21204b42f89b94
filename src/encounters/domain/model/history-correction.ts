/*
 * Moves the stock held by an encounter line from a wrongly named product to the right one.
 * `moveHeldStock` finds the lots that the line consumed, gives them back to the source and takes
 * the same total from the target's lots. It then returns both products, the line with its new
 * lots, and the movements that record each side. Nothing is stored here, so the caller has to save
 * these results together.
 */
import { getPhysicalStock } from '@/catalog/model/batch-quantities.ts';
import { allocateStockDecreaseFefo, type FefoAllocation } from '@/catalog/model/fefo.ts';
import { createEmptyInventoryMovement } from '@/catalog/model/movements.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity, STOCK_QUANTITY_EPSILON, sumQuantities } from '@/catalog/model/quantity.ts';
import { costOfLot, getProductUnitCost } from '@/catalog/model/sale-units.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { createId } from '@/lib/ids.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { pickFields } from '@/lib/values.ts';
import type { EncounterItem, ItemBatchAllocation } from './item.ts';
import { buildItemInventoryFields, readEncounterItemStockState } from './item-stock-state.ts';
import { mergeAllocations, releaseReservedStock, reverseConsumedStock } from './stock-lots.ts';

export const HISTORY_CORRECTED_EVENT = 'catalog.product.history.corrected';

export interface HistoryCorrection {
  /** False when the same correction was made before. */
  applied: boolean;
  reappointedItems: number;
  reversedMovements: number;
  newOuts: number;
  fromProductStockAfter: number;
  toProductStockAfter: number;
  auditEventId: string;
}

/**
 * The ids are copied and sorted, so the order in which lines were picked doesn't matter: `b, a`
 * and `a, b` give the same key. Swapping the two products gives another one.
 */
export function historyCorrectionDedupeKey(
  fromProductId: string,
  toProductId: string,
  itemIds: readonly string[],
): string {
  const items = [...itemIds].sort(compareCodeUnits).join(',');
  return `product-history-correction:${fromProductId}:${toProductId}:${items}`;
}

interface Correction {
  item: EncounterItem;
  /** Of the line, on the product that it named. */
  movements: readonly InventoryMovement[];
  now: string;
}

/** Exactly what the line holds goes back to its lots, and the same leaves those of the right product. */
export function moveHeldStock(products: { source: Product; target: Product }, correction: Correction) {
  // Source and target must be two different products: each result starts from its own input, so
  // for a single product neither would contain the other's change.
  const { item, movements, now } = correction;
  const { source, target } = products;
  const held = readEncounterItemStockState(item);
  const returned = listConsumedLots(item, movements);
  // Only consumed stock counts. For a line that is merely reserved this is 0: its reservation is
  // released, the target gives nothing, and the line ends up holding nothing.
  const quantity = sumQuantities(returned.map((lot) => lot.quantity));
  const { batches, allocations } = allocateStockDecreaseFefo({
    batches: target.batches,
    quantityToDecrease: quantity,
    occurredAt: now,
  });
  // Only the fields that a line stores for a lot are kept; the full allocations still go to the
  // OUT movements.
  const taken = allocations.map((lot) => pickFields(lot, ['batchNumber', 'quantity', 'locationId']));
  const released = held.mode === 'reserved' ? releaseReservedStock(source, held.allocations, now) : source;
  // `stockQuantity` is worked out again from the reduced batches so that the two agree. On the
  // line only stock fields and `updatedAt` change: it still names its old product.
  return {
    source: reverseConsumedStock(released, returned, now),
    target: { ...target, batches, stockQuantity: getPhysicalStock({ ...target, batches }) },
    // Cancelled later, its visit gives the stock back to lots that this product really has.
    item: { ...item, ...buildItemInventoryFields(quantity > 0 ? 'consumed' : 'none', quantity, taken, now) },
    reversals: buildCorrectionReversalMovements(source, returned, correction),
    outs: buildCorrectionOutMovements(target, allocations, correction),
  };
}

/** The lots that a line has used up; where it doesn't say, its movements do. */
function listConsumedLots(
  item: EncounterItem,
  movements: readonly InventoryMovement[],
): ItemBatchAllocation[] {
  const { mode, allocations } = readEncounterItemStockState(item);
  // Lots stored on a consumed line take precedence over its movements. A line in any other mode
  // has nothing consumed to return.
  if (mode !== 'consumed' || allocations.length > 0) return mode === 'consumed' ? allocations : [];
  const moved = movements.flatMap(({ movementType, batchNumber, quantity, locationId }) => {
    if (movementType !== 'OUT' && movementType !== 'REVERSAL') return [];
    // Reversals count negative, so what was already given back isn't returned twice: 5 out and 2
    // reversed leave 3.
    const used = movementType === 'OUT' ? quantity : -quantity;
    return [{ batchNumber, quantity: used, ...presentFields({ locationId }) }];
  });
  // Lots that were fully reversed drop out here, along with tiny remainders from rounding. If
  // nothing is left, the line counts as holding nothing.
  return mergeAllocations([], moved).filter(({ quantity }) => quantity > STOCK_QUANTITY_EPSILON);
}

/** One for each lot number, shaped like the line's latest use of it. */
function buildCorrectionReversalMovements(
  source: Product,
  returned: readonly ItemBatchAllocation[],
  { item, movements, now }: Correction,
): InventoryMovement[] {
  // Locations are left out so that one lot kept in two places gives a single reversal. Two would
  // find the same original movement and so share one idempotency key.
  const lots = mergeAllocations(
    [],
    returned.map(({ batchNumber, quantity }) => ({ batchNumber, quantity })),
  );
  return lots.map(({ batchNumber, quantity }) => {
    // `filter` makes a new array, so sorting leaves the caller's movements as they were. There may
    // be no match, hence the fallbacks below.
    const original = movements
      .filter((movement) => movement.movementType === 'OUT' && movement.batchNumber === batchNumber)
      .sort((a, b) => compareCodeUnits(a.occurredAt, b.occurredAt))
      .at(-1);
    // Cost and source come from the original movement where there is one, so that the reversal
    // mirrors it. `??` keeps a recorded cost of 0, while `||` also replaces an empty product name.
    return buildMovement(item, now, {
      movementType: 'REVERSAL',
      productId: source.id,
      productName: original?.productName || source.name,
      batchNumber,
      quantity,
      sourceType: original?.sourceType ?? 'encounter',
      sourceId: original?.sourceId ?? item.encounterId,
      unitCost: original?.unitCost ?? getProductUnitCost(source),
      note: `Reversão por correção de identidade de produto. Movimento original: ${original?.id ?? '—'}.`,
      idempotencyKey: `correction-reversal:${original?.id ?? `${item.id}:${batchNumber}`}`,
    });
  });
}

function buildCorrectionOutMovements(
  target: Product,
  taken: readonly FefoAllocation[],
  { item, now }: Correction,
): InventoryMovement[] {
  // One movement for each allocation, with its location, costed by the target's lot of that
  // number.
  return taken.map(({ batchNumber, quantity, locationId }) =>
    buildMovement(item, now, {
      movementType: 'OUT',
      productId: target.id,
      productName: target.name,
      batchNumber,
      quantity,
      locationId,
      sourceType: 'encounter',
      sourceId: item.encounterId,
      ...costOfLot(
        target,
        target.batches.find((lot) => lot.batchNumber === batchNumber),
      ),
      note: `Baixa via correção de identidade de produto (origem: ${item.id}).`,
      idempotencyKey: `correction-out:${item.id}:${target.id}:${batchNumber}:${quantity}`,
    }),
  );
}

function buildMovement(
  { id, encounterId }: EncounterItem,
  now: string,
  fields: Partial<InventoryMovement> & { quantity: number },
): InventoryMovement {
  // `fields` overrides the defaults, and `quantity` comes last so that the rounded figure wins.
  // The id is new on every call; a repeated correction can only be recognised by its
  // `idempotencyKey`.
  return {
    ...createEmptyInventoryMovement(),
    id: createId('inventory-movement'),
    sourceItemId: id,
    encounterId,
    occurredAt: now,
    createdAt: now,
    updatedAt: now,
    ...fields,
    quantity: roundQuantity(fields.quantity),
  };
}
