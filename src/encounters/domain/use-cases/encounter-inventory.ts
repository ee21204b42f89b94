/*
 * Works out what each product line of a visit must take from stock or give back, and stores the
 * outcome as products, lines and ledger movements. The main path reads the products once,
 * calculates line by line in memory, and writes at the end. A second path goes by past movements
 * and gives back what a line took of a product it no longer names. The arithmetic for a single
 * line is left to the reconciliation model; here its results are chained, so that lines of the
 * same product build on each other.
 */
import type { MovementLedger } from '@/catalog/model/movement-ledger.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { sumQuantities } from '@/catalog/model/quantity.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { logger } from '@/platform/log.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { EncounterItem } from '../model/item.ts';
import {
  buildItemInventoryFields,
  normalizeBatchAllocations,
  readEncounterItemStockState,
} from '../model/item-stock-state.ts';
import {
  type EncounterStockAlert,
  reconcileItemStock,
  type StockTarget,
} from '../model/stock-reconciliation.ts';

const encounterInventoryLogger = logger.module('encounter-inventory');

export interface ReconciledStock {
  /** All the lines given, in their order, as they are now stored. */
  items: EncounterItem[];
  /**
   * Only lines whose reconciliation raised an alert appear here, so positions don't match those of
   * the items.
   */
  alerts: EncounterStockAlert[];
}

/**
 * Moves stock between the shelf and a visit's lines. Call it inside the transaction of the change that asks for it,
 * with lines read there: of two windows, the second must see what the first has taken.
 */
export class EncounterInventoryReconciler {
  private readonly stores: Pick<Stores, 'products'>;
  private readonly records: Pick<RecordWriters, 'products' | 'encounterItems'>;
  private readonly ledger: MovementLedger;

  constructor(
    stores: Pick<Stores, 'products'>,
    records: Pick<RecordWriters, 'products' | 'encounterItems'>,
    ledger: MovementLedger,
  ) {
    this.stores = stores;
    this.records = records;
    this.ledger = ledger;
  }

  /**
   * Lines without a change come back as the very same objects, and the choice of what to write
   * relies on that.
   */
  async reconcile(items: readonly EncounterItem[], target: StockTarget): Promise<ReconciledStock> {
    const products = await this.readProducts(items);
    // The latest state of each product touched so far. Without it, a second line of the same
    // product would start from the stored quantities and its result would overwrite the first
    // line's.
    const moved = new Map<string, Product>();
    const movements: InventoryMovement[] = [];
    const alerts: EncounterStockAlert[] = [];
    const reconciled = items.map((item) => {
      if (item.type !== 'product') return item;
      // Comes before the product is looked up, so that lines whose product is missing are reported
      // too.
      warnOfUnusableAllocations(item);
      const product = moved.get(item.catalogItemId) ?? products.get(item.catalogItemId);
      if (!product) return withoutStock(item, target.now);
      const change = reconcileItemStock(item, product, target);
      if (!change) return item;
      moved.set(product.id, change.product);
      movements.push(...change.movements);
      if (change.alert) alerts.push(change.alert);
      return change.item;
    });
    // Compares by identity: a branch above that returned a copy of an unchanged line would cause a
    // needless write.
    const changed = reconciled.filter((item, index) => item !== items[index]);
    // If one write fails, the others are not undone here; that is up to the surrounding
    // transaction.
    await Promise.all([
      ...[...moved.values()].map((product) => this.records.products.put(product)),
      ...changed.map((item) => this.records.encounterItems.put(item)),
      this.ledger.record(movements, target.now),
    ]);
    return { items: reconciled, alerts };
  }

  /** Another product may have been found to be the right one, on two devices or while the line was changed. */
  async returnStrays(items: readonly EncounterItem[], target: StockTarget): Promise<void> {
    // One line after the other, because two lines may have strayed from the same product, and the
    // second must read what the first has put back.
    for (const item of items) {
      const moved = (target.movements ?? []).filter(({ sourceItemId }) => sourceItemId === item.id);
      // The line's present product is left out, since reconciling the line itself takes care of
      // that one.
      const others = new Set(
        moved.map(({ productId }) => productId).filter((id) => id !== item.catalogItemId),
      );
      for (const product of (await this.stores.products.getMany([...others])).values()) {
        const used = moved.filter(({ productId }) => productId === product.id).map(usedQuantity);
        // Taken 5 and returned 5 makes 0, so nothing is left to give back; taken 5 and returned 2
        // leaves 3.
        if (sumQuantities(used) === 0) continue;
        const stray = {
          ...item,
          catalogItemId: product.id,
          ...buildItemInventoryFields('none', 0, [], target.now),
        };
        const change = reconcileItemStock(stray, product, { ...target, mode: 'none' });
        if (!change || change.movements.length === 0) continue;
        await this.records.products.put(change.product);
        await this.ledger.record(change.movements, target.now);
      }
    }
  }

  /**
   * Each product is read once, however many lines name it. One that isn't found has no entry,
   * which sends its lines to the branch without stock.
   */
  private async readProducts(items: readonly EncounterItem[]): Promise<Map<string, Product>> {
    const ids = items.filter(({ type }) => type === 'product').map(({ catalogItemId }) => catalogItemId);
    const products = await Promise.all([...new Set(ids)].map((id) => this.stores.products.getById(id)));
    return new Map(
      products.filter((product) => product !== undefined).map((product) => [product.id, product]),
    );
  }
}

/** Of a product that is not on this device nothing can be given back. */
function withoutStock(item: EncounterItem, now: string): EncounterItem {
  // The same object means no write.
  if (readEncounterItemStockState(item).mode === 'none') return item;
  return { ...item, ...buildItemInventoryFields('none', 0, [], now) };
}

/**
 * Only reports and changes nothing. Entries are normalised one at a time, so that each one that
 * yields nothing can be counted and logged.
 */
function warnOfUnusableAllocations({ id, inventoryBatchAllocations: stored }: EncounterItem): void {
  if (!Array.isArray(stored)) return;
  const invalidEntries = stored.filter((entry) => normalizeBatchAllocations([entry]).length === 0);
  if (invalidEntries.length === 0) return;
  encounterInventoryLogger.warn('Alocações inválidas descartadas durante a normalização de estoque.', {
    itemId: id,
    discardedCount: invalidEntries.length,
    invalidEntries,
  });
}

/**
 * What left the shelf counts as positive and what came back as negative, so a sum gives what the
 * line still holds. Other kinds of movement don't count.
 */
function usedQuantity({ movementType, quantity }: InventoryMovement): number {
  if (movementType === 'OUT') return quantity;
  return movementType === 'REVERSAL' ? -quantity : 0;
}
