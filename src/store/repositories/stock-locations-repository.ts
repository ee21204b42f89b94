/*
 * Stores stock locations, lists those in use, and creates the default location on first demand.
 */
import {
  createDefaultStockLocation,
  DEFAULT_STOCK_LOCATION_ID,
  normalizeStockLocation,
} from '@/catalog/model/locations.ts';
import type { StockLocation } from '@/catalog/model/stock-types.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import { storedAsIs } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

export class StockLocationsRepository extends EntityRepository<'stockLocations', StockLocation> {
  constructor() {
    super('stockLocations', storedAsIs(normalizeStockLocation));
  }

  /** The default location first, then by name. */
  async listActive(): Promise<StockLocation[]> {
    const locations = await this.list();
    // If only b is the default, 1 - 0 = 1 puts b first; a difference of 0 leaves the order to the
    // names.
    return locations
      .filter((location) => location.active && isNotDeleted(location))
      .sort((a, b) => Number(b.isDefault) - Number(a.isDefault) || compareAlphaNumeric(a.name, b.name));
  }

  /** A new installation has no location until something asks for the clinic's own. */
  async ensureDefault(): Promise<StockLocation> {
    // The fixed id, not the isDefault flag, decides whether a default exists, so later calls find
    // what the first one stored. It is returned as it stands, even if inactive.
    const stored = await this.getById(DEFAULT_STOCK_LOCATION_ID);
    if (stored) return stored;
    const location = createDefaultStockLocation(new Date().toISOString());
    await this.upsert(location);
    return location;
  }
}
