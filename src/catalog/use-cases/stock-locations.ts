/*
 * Adds, edits and retires the places where stock lies. No record is deleted: a retired place stays
 * stored with `active` false and a date. Reads and writes of one operation share a transaction, so
 * a change builds on the record as it stands.
 */
import { refuse } from '@/lib/refusal.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { createStockLocation, DEFAULT_STOCK_LOCATION_ID, newLocationId } from '../model/locations.ts';
import type { StockLocation } from '../model/stock-types.ts';
import type { StockLocationKind } from '../model/stock-vocabulary.ts';

interface Place {
  name: string;
  kind: StockLocationKind;
}

/** The places where stock lies, as this device knows them: they aren't shared with the others. */
export class StockLocations {
  private readonly locations: Stores['stockLocations'];
  private readonly transaction: TransactionRunner;

  constructor(locations: Stores['stockLocations'], transaction: TransactionRunner) {
    this.locations = locations;
    this.transaction = transaction;
  }

  async ensureDefault(): Promise<void> {
    await this.transaction.run(() => this.locations.ensureDefault());
  }

  /** A place that was deactivated comes back under its old id: the goods that lie there name it. */
  create({ name, kind }: Place): Promise<StockLocation> {
    return this.transaction.run(async () => {
      // Only active places count as taken. The id of a deactivated one is free again, and the
      // upsert below then replaces its record.
      const id = newLocationId(name, await this.locations.listActive());
      const location = createStockLocation({ id, name, kind, now: new Date().toISOString() });
      await this.locations.upsert(location);
      return location;
    });
  }

  update(id: string, { name, kind }: Place): Promise<StockLocation> {
    // A blank name keeps the old one, while the kind is replaced either way.
    return this.change(id, (location) => ({ ...location, name: name.trim() || location.name, kind }));
  }

  deactivate(id: string): Promise<StockLocation> {
    // The default place can't be retired. It comes back still active instead of being refused,
    // though `change` stamps and stores it again.
    return this.change(id, (location, deletedAt) =>
      location.id === DEFAULT_STOCK_LOCATION_ID ? location : { ...location, active: false, deletedAt },
    );
  }

  private change(
    id: string,
    change: (location: StockLocation, now: string) => StockLocation,
  ): Promise<StockLocation> {
    return this.transaction.run(async () => {
      const now = new Date().toISOString();
      // An unknown id is refused here, so `change` never creates a place.
      const stored = (await this.locations.getById(id)) ?? refuse('Local de estoque não encontrado.');
      // `updatedAt` is set after the spread to win over the stored one. On deactivation it equals
      // `deletedAt`.
      const changed = { ...change(stored, now), updatedAt: now };
      await this.locations.upsert(changed);
      return changed;
    });
  }
}
