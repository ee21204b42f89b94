/*
 * Makes stock locations, reads stored ones back with defaults for what is missing, and tells in
 * which place a lot lies. Ids are derived from names and can be turned back into a readable name,
 * so both directions depend on the same prefix. Lots that name no place belong to the default one.
 */
import { convertedNumberOr, keyOr, presentFields, textOr, textOrAbsent } from '@/lib/stored-values.ts';
import { isNonBlankText, storedFields } from '@/lib/values.ts';
import { toPlainCode } from './plain-code.ts';
import type { ProductBatch, StockLocation } from './stock-types.ts';
import { STOCK_LOCATION_KIND_LABELS, type StockLocationKind } from './stock-vocabulary.ts';

export const STOCK_LOCATION_SCHEMA_VERSION = 1;
/**
 * Lots without a place resolve to this id: changed, it would no longer match the default place
 * already stored.
 */
export const DEFAULT_STOCK_LOCATION_ID = 'stock-location-clinic-default';
export const DEFAULT_STOCK_LOCATION_NAME = 'Clínica';
const NAMELESS_LOCATION = 'Local sem nome';

export interface NewStockLocation {
  id: string;
  name: string;
  kind: StockLocationKind;
  isDefault?: boolean | undefined;
  notes?: string | undefined;
  now: string;
}

export function createStockLocation(input: NewStockLocation): StockLocation {
  return {
    id: input.id,
    schemaVersion: STOCK_LOCATION_SCHEMA_VERSION,
    name: input.name.trim() || NAMELESS_LOCATION,
    kind: input.kind,
    isDefault: input.isDefault ?? false,
    active: true,
    notes: input.notes?.trim() ?? '',
    createdAt: input.now,
    updatedAt: input.now,
  };
}

const NAMED_ID = 'stock-location-';

/**
 * Made of the name: places aren't synced, and "Caminhão 1" must be the same one on each device, or nobody finds on
 * the computer what was loaded with the phone.
 */
export function newLocationId(name: string, active: readonly Pick<StockLocation, 'id'>[]): string {
  const named = `${NAMED_ID}${toPlainCode(name).toLowerCase() || 'sem-nome'}`;
  // A name already taken is numbered from 2: with "stock-location-carro" in the list, the next is
  // "stock-location-carro-2". Ids outside the list passed in don't count as taken.
  let id = named;
  for (let count = 2; active.some((location) => location.id === id); count += 1) id = `${named}-${count}`;
  return id;
}

/** What a device without the place can tell of its name: "Carro da julia". */
export function readNameFromLocationId(id: string): string {
  // An id without the prefix wasn't made from a name, so it is shown as it stands.
  if (!id.startsWith(NAMED_ID)) return id;
  // "stock-location-carro-da-julia" gives "Carro da julia": the capitals inside the name were lost
  // when the id was made.
  const words = id.slice(NAMED_ID.length).replaceAll('-', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}

export function createDefaultStockLocation(now: string): StockLocation {
  return createStockLocation({
    id: DEFAULT_STOCK_LOCATION_ID,
    name: DEFAULT_STOCK_LOCATION_NAME,
    kind: 'clinic',
    isDefault: true,
    now,
  });
}

export function normalizeStockLocation(value: unknown): StockLocation {
  const stored = storedFields<StockLocation>(value);
  // Without a stored time, now stands in, and updatedAt falls back to this same value, so it can't
  // come out earlier than createdAt by default.
  const createdAt = textOrAbsent(stored.createdAt) || new Date().toISOString();
  return {
    id: textOr(stored.id),
    schemaVersion: convertedNumberOr(stored.schemaVersion, STOCK_LOCATION_SCHEMA_VERSION),
    name: textOr(stored.name).trim() || NAMELESS_LOCATION,
    kind: normalizeStockLocationKind(stored.kind),
    isDefault: Boolean(stored.isDefault),
    active: stored.active !== false,
    notes: textOr(stored.notes),
    createdAt,
    updatedAt: textOrAbsent(stored.updatedAt) || createdAt,
    ...presentFields({ deletedAt: textOrAbsent(stored.deletedAt) }),
  };
}

export function normalizeStockLocationKind(value: unknown): StockLocationKind {
  return keyOr(STOCK_LOCATION_KIND_LABELS, value, 'clinic');
}

/**
 * Compare places through this, not by the raw field: blank means the default place, and spaces
 * around an id don't make another one.
 */
export function resolveBatchLocationId(batch: Pick<ProductBatch, 'locationId'>): string {
  return isNonBlankText(batch.locationId) ? batch.locationId.trim() : DEFAULT_STOCK_LOCATION_ID;
}
