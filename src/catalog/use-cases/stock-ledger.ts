/*
 * Writes stock movements, after making sure that none reuses the idempotency key of another. The
 * keys are looked up together, clashes get a suffix, and only then are the movements put.
 */
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { MovementLedger } from '../model/movement-ledger.ts';
import type { InventoryMovement } from '../model/stock-types.ts';

/** Where each movement of stock is written down. */
export class StockLedger implements MovementLedger {
  private readonly stores: Pick<Stores, 'inventoryMovements'>;
  private readonly records: Pick<RecordWriters, 'inventoryMovements'>;

  constructor(
    stores: Pick<Stores, 'inventoryMovements'>,
    records: Pick<RecordWriters, 'inventoryMovements'>,
  ) {
    this.stores = stores;
    this.records = records;
  }

  /** Also one that looks like an earlier one: a unit more, and then one more. */
  async record(movements: readonly InventoryMovement[], now: string): Promise<void> {
    const keys = movements.map(({ idempotencyKey }) => idempotencyKey);
    // Asks for the plain keys and their first fallback at once, so the loop below needs no further
    // reads.
    const recorded = await this.stores.inventoryMovements.findManyByIdempotencyKeys([
      ...keys,
      ...keys.map((key) => `${key}:${now}`),
    ]);
    const taken = new Set(recorded.map(({ idempotencyKey }) => idempotencyKey));
    const keyed = movements.map((movement) => {
      const { idempotencyKey: key } = movement;
      let idempotencyKey = taken.has(key) ? `${key}:${now}` : key;
      // Three movements with key K at time T, none recorded before, become K, `K:T` and `K:T:2`.
      for (let number = 2; taken.has(idempotencyKey); number += 1) idempotencyKey = `${key}:${now}:${number}`;
      // Without this, two movements of the same call could end up with one key.
      taken.add(idempotencyKey);
      return { ...movement, idempotencyKey };
    });
    await Promise.all(keyed.map((movement) => this.records.inventoryMovements.put(movement)));
  }
}
