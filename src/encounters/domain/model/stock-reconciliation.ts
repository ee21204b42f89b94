/*
 * Moves a product's stock until a visit line holds what it should, and writes the inventory
 * movements that record it. Where the ledger is given, the line's held state is first corrected by
 * it; the result is then compared with the wanted quantity, and the difference is given back or
 * taken. Nothing is stored here: item, product and movements come back as new values that describe
 * one change and have to be kept together.
 */
import { INVENTORY_MOVEMENT_SCHEMA_VERSION, normalizeInventoryMovement } from '@/catalog/model/movements.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import {
  positiveOrZero,
  roundQuantity,
  SHOWN_STOCK_QUANTITY,
  sumQuantities,
} from '@/catalog/model/quantity.ts';
import { stockUnitsPerSale } from '@/catalog/model/sale-units.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { createId } from '@/lib/ids.ts';
import { presentFields } from '@/lib/stored-values.ts';
import type { EncounterItem, ItemBatchAllocation } from './item.ts';
import { buildItemInventoryFields, readEncounterItemStockState } from './item-stock-state.ts';
import type { EncounterItemStockMode } from './status.ts';
import {
  consumeStock,
  costOfAllocation,
  mergeAllocations,
  releaseReservedStock,
  reserveStockFefo,
  returnAllocationsLifo,
  reverseConsumedStock,
} from './stock-lots.ts';

/** A line needed more than the shelf held. It got it all the same. */
export interface EncounterStockAlert {
  productId: string;
  productName: string;
  itemId: string;
  /**
   * Only what was still lacking, not the line's whole need: a line that holds 3, needs 5 and finds
   * 1 on the shelf reports 2 requested, 1 available and a deficit of 1.
   */
  requestedQuantity: number;
  availableQuantity: number;
  deficit: number;
  /**
   * The deficit is included, so these add up to the requested quantity.
   */
  batchAllocations: ItemBatchAllocation[];
}

/** For the audit trail. */
export function summarizeAlerts(alerts: readonly EncounterStockAlert[]) {
  return alerts.map(({ productId, productName, deficit }) => ({ productId, productName, deficit }));
}

export interface StockTarget {
  /**
   * A line still found in `reserved` is either released or consumed, never left there.
   */
  mode: Exclude<EncounterItemStockMode, 'reserved'>;
  /** Where further stock is taken from; what a line holds stays where it was taken. */
  locationId?: string | undefined;
  now: string;
  /** All that moved for the lines, where several devices did: a line knows only what the last of them did. */
  movements?: readonly InventoryMovement[];
}

export interface ItemStockChange {
  item: EncounterItem;
  /**
   * Where two lines share a product, this one goes into the next line's call; starting again from
   * the old one would lose this change.
   */
  product: Product;
  movements: InventoryMovement[];
  alert?: EncounterStockAlert;
}

/** Brings one line's stock to what the visit's status asks for. Without a change it gives nothing. */
export function reconcileItemStock(
  item: EncounterItem,
  product: Product,
  target: StockTarget,
): ItemStockChange | undefined {
  const counted = target.movements && countMovements(item, product, target.movements, target.now);
  // Starts from the corrected item and product, so its result already contains the correction and
  // only the movements need joining below.
  const change = reconcileCounted(counted?.item ?? item, counted?.product ?? product, target);
  // A correction by the ledger counts as a change even if the line then holds just what is wanted.
  if (!counted || !change) return change ?? counted;
  return { ...change, movements: [...counted.movements, ...change.movements] };
}

/** What the line holds by the ledger. What was given back twice is taken again. */
function countMovements(
  item: EncounterItem,
  product: Product,
  movements: readonly InventoryMovement[],
  now: string,
): ItemStockChange | undefined {
  const held = readEncounterItemStockState(item);
  const moved = movements.filter(
    ({ sourceItemId, productId }) => sourceItemId === item.id && productId === product.id,
  );
  // Only OUT and REVERSAL are counted below, so a line that merely reserved would seem to hold
  // nothing.
  if (held.mode === 'reserved' || moved.length === 0) return undefined;
  // Two devices that each took 3 and one return of 2 leave 3 + 3 - 2 = 4. Other movement types
  // count as zero.
  const signs: Partial<Record<string, number>> = { OUT: 1, REVERSAL: -1 };
  const lots = mergeAllocations(
    [],
    moved.map(({ batchNumber, locationId, quantity, movementType }) => ({
      batchNumber,
      quantity: quantity * (signs[movementType] ?? 0),
      ...presentFields({ locationId }),
    })),
  );
  const allocations = lots.filter(({ quantity }) => quantity > 0);
  // One OUT of 2 and two REVERSALs of 2 leave the lot at -2: those 2 are taken out again, with an
  // OUT that brings the ledger back to zero.
  const missing = lots
    .filter(({ quantity }) => quantity < 0)
    .map((lot) => ({ ...lot, quantity: -lot.quantity }));
  const quantity = sumQuantities(allocations.map((lot) => lot.quantity));
  if (missing.length === 0 && quantity === held.quantity) return undefined;
  const mode = quantity > 0 ? 'consumed' : 'none';
  // Only the missing part is consumed. What the line holds by the ledger has its OUT already and
  // must not leave the lots twice.
  return {
    item: { ...item, ...buildItemInventoryFields(mode, quantity, allocations, now) },
    product: consumeStock(product, missing, now),
    movements: missing.map((allocation) =>
      buildEncounterInventoryMovement({ type: 'OUT', allocation, item, product, now }),
    ),
  };
}

function reconcileCounted(
  item: EncounterItem,
  product: Product,
  { mode, locationId, now }: StockTarget,
): ItemStockChange | undefined {
  const held = readEncounterItemStockState(item);
  // What a line took of a product that was deactivated since must find its way back; a new line takes none.
  const isUsable = held.mode !== 'none' || (product.status !== 'INATIVO' && !product.deletedAt);
  const wanted = mode === 'consumed' && isUsable ? requiredBaseQuantity(item) : 0;
  // A reservation goes on even when the quantity is right, since it has yet to be consumed.
  if (held.quantity === wanted && held.mode !== 'reserved') return undefined;

  // With nothing wanted, all allocations go back, even if they don't add up to the held quantity.
  const excess = wanted === 0 ? Number.POSITIVE_INFINITY : Math.max(0, held.quantity - wanted);
  const { remaining, restored } = returnAllocationsLifo(held.allocations, roundQuantity(excess));
  // Reserved goods never left the lot's quantity, so adding them to it would create stock.
  const giveBack = held.mode === 'reserved' ? releaseReservedStock : reverseConsumedStock;
  // Excess and missing are never both above zero: from 5 to 3 gives back 2, from 3 to 5 takes 2.
  const missing = roundQuantity(Math.max(0, wanted - held.quantity));
  const taken = reserveStockFefo(giveBack(product, restored, now), missing, now, locationId);
  const allocations = mergeAllocations(remaining, taken.allocations);
  // What a consumed line keeps has left the shelf before, so only the new part goes out. A
  // reserved line consumes everything it ends up with.
  const consumed = held.mode === 'reserved' ? allocations : taken.allocations;

  // Costs are read from the product as it came in. Once its lots have changed, the same allocation
  // could fall on other entries with other costs.
  const movementsOf = (type: MovementType, moved: readonly ItemBatchAllocation[]) =>
    moved.map((allocation) => buildEncounterInventoryMovement({ type, allocation, item, product, now }));
  // New stock is reserved and then consumed in the same call, because consuming lowers the
  // reserved quantity too. A deficit below the shown threshold gives no alert, though its movement
  // still notes it.
  return {
    item: {
      ...item,
      ...buildItemInventoryFields(wanted > 0 ? 'consumed' : 'none', wanted, allocations, now),
    },
    product: consumeStock(taken.product, consumed, now),
    movements: [
      ...movementsOf(held.mode === 'reserved' ? 'RELEASE' : 'REVERSAL', restored),
      ...movementsOf(taken.deficit > 0 ? 'SHORT_RESERVE' : 'RESERVE', taken.allocations),
      ...movementsOf('OUT', consumed),
    ],
    ...(taken.deficit >= SHOWN_STOCK_QUANTITY && {
      alert: {
        productId: product.id,
        productName: item.catalogItemName,
        itemId: item.id,
        requestedQuantity: missing,
        availableQuantity: taken.availableQuantity,
        deficit: taken.deficit,
        batchAllocations: taken.allocations,
      },
    }),
  };
}

/** In stock units: 50 ml of a bottle of 100 are half a bottle. */
export function requiredBaseQuantity(
  item: Pick<EncounterItem, 'quantity' | 'saleUnitConversionFactorToBase'>,
): number {
  // A factor that comes out as zero counts as 1, so that the line still takes stock.
  const factor = positiveOrZero(item.saleUnitConversionFactorToBase) || 1;
  return roundQuantity(positiveOrZero(roundQuantity(item.quantity)) * stockUnitsPerSale(factor));
}

const NOTES = {
  RESERVE: 'Reserva: ',
  SHORT_RESERVE: 'Reserva com déficit de estoque: ',
  RELEASE: 'Liberação de reserva: ',
  OUT: 'Consumo definitivo: ',
  REVERSAL: 'Reversão de consumo: ',
};
type MovementType = keyof typeof NOTES;

interface NewMovement {
  type: MovementType;
  allocation: ItemBatchAllocation;
  item: EncounterItem;
  product: Product;
  now: string;
}

function buildEncounterInventoryMovement(given: NewMovement): InventoryMovement {
  const { type, allocation, item, product, now } = given;
  const { batchNumber, quantity } = allocation;
  // A short reservation is stored as a plain RESERVE; only the note tells them apart.
  const movementType = type === 'SHORT_RESERVE' ? 'RESERVE' : type;
  return normalizeInventoryMovement({
    id: createId('inventory-movement'),
    schemaVersion: INVENTORY_MOVEMENT_SCHEMA_VERSION,
    productId: product.id,
    productName: product.name,
    ...allocation,
    movementType,
    sourceType: 'encounter',
    sourceId: item.encounterId,
    encounterId: item.encounterId,
    sourceItemId: item.id,
    ...costOfAllocation(product, allocation, now, type === 'REVERSAL'),
    note: `${NOTES[type]}${item.catalogItemName}.`,
    idempotencyKey: ['encounter', item.encounterId, item.id, batchNumber, movementType, quantity].join(':'),
    syncStatus: 'pending_create',
    occurredAt: now,
    createdAt: now,
    updatedAt: now,
  } satisfies Partial<InventoryMovement>);
}
