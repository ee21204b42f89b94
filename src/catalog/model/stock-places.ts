import { compareAlphaNumeric } from '@/lib/sorting.ts';
import {
  DEFAULT_STOCK_LOCATION_ID,
  DEFAULT_STOCK_LOCATION_NAME,
  readNameFromLocationId,
  resolveBatchLocationId,
} from './locations.ts';
import type { Product } from './product-record.ts';
import { sumQuantities } from './quantity.ts';
import type { ProductBatch, StockLocation } from './stock-types.ts';
import { STOCK_LOCATION_KIND_LABELS } from './stock-vocabulary.ts';

export interface StockPlace {
  id: string;
  name: string;
  /** "Caminhão / Veículo"; empty for a place that only the goods name. */
  kind: string;
  /** Of the product. */
  quantity: number;
  /** Whether anything may still be brought there. */
  isActive: boolean;
}

/**
 * Places aren't synced, and some are put out of use: goods that lie at one nobody knows here could otherwise never be
 * moved away. The clinic first, then by name.
 */
export function listStockPlaces(
  { batches }: Pick<Product, 'batches'>,
  locations: readonly StockLocation[],
): StockPlace[] {
  const active = locations.filter((location) => location.active && !location.deletedAt);
  const ids = [
    DEFAULT_STOCK_LOCATION_ID,
    ...active.map(({ id }) => id),
    ...batches.map(resolveBatchLocationId),
  ];
  return [...new Set(ids)]
    .map((id) => ({
      id,
      name: nameStockPlace(id, locations),
      kind: describeKind(locations.find((location) => location.id === id)),
      quantity: countAt(batches, id),
      isActive: id === DEFAULT_STOCK_LOCATION_ID || active.some((location) => location.id === id),
    }))
    .filter(({ quantity, isActive }) => isActive || quantity > 0)
    .sort((a, b) => Number(isClinic(b)) - Number(isClinic(a)) || compareAlphaNumeric(a.name, b.name));
}

/**
 * As somebody counts them there. What a phone without a network used of goods that it didn't know stands beside them as a
 * lot below zero: shown without it, ten in the car were written off to the five that lie there, and five were missing.
 */
function countAt(batches: readonly ProductBatch[], locationId: string): number {
  const there = batches.filter((lot) => resolveBatchLocationId(lot) === locationId);
  return Math.max(0, sumQuantities(there.map(({ quantity }) => quantity)));
}

export function nameStockPlace(id: string, locations: readonly Pick<StockLocation, 'id' | 'name'>[]): string {
  const known = locations.find((location) => location.id === id);
  return (
    known?.name ??
    (id === DEFAULT_STOCK_LOCATION_ID ? DEFAULT_STOCK_LOCATION_NAME : readNameFromLocationId(id))
  );
}

function describeKind(location: StockLocation | undefined): string {
  return location ? STOCK_LOCATION_KIND_LABELS[location.kind] : '';
}

function isClinic({ id }: StockPlace): boolean {
  return id === DEFAULT_STOCK_LOCATION_ID;
}
