import type { SaleUnit } from '@/catalog/model/product-record.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { textFields } from '@/lib/stored-values.ts';
import { parseLocaleDecimal, storedFields } from '@/lib/values.ts';
import { numberOrZero, roundToTwoDecimals } from './amounts.ts';

export const ENCOUNTER_ITEM_SCHEMA_VERSION = 3;

/** One lot's share of the stock that a line holds. */
export interface ItemBatchAllocation {
  batchNumber: string;
  /** Above 0, in stock units. */
  quantity: number;
  locationId?: string;
}

export type EncounterItemType = 'product' | 'service' | 'exam';

/** What "Somar quantidade" added to a line. */
export type ItemAddition = Pick<EncounterItem, 'id' | 'quantity' | 'discountAmount'>;

/**
 * One billed line of an encounter. `quantity` and `unitPrice` count sale units (a millilitre), the
 * `inventory…` fields stock units (a bottle).
 */
export interface EncounterItem {
  id: string;
  schemaVersion: number;
  encounterId: string;
  /** Absent or null when the line is for the whole encounter. */
  animalId?: string | null;
  type: EncounterItemType;
  /** The product, service or exam; empty for a hospital task without a catalog entry. */
  catalogItemId: string;
  catalogItemName: string;
  catalogItemCode: string;
  saleUnitId?: string;
  saleUnitName?: string;
  saleUnit?: string;
  /** Sale units in one stock unit. */
  saleUnitConversionFactorToBase?: number;
  saleUnitPricingPolicy?: string;
  quantity: number;
  unitPrice: number;
  /** Somebody set the price by hand. */
  manuallyEditedPrice?: boolean;
  /** Cost of one sale unit when the line was entered; what protects its margin. */
  referenceCost?: number | null;
  discountAmount: number;
  /** Quantity and discount contain them; two people's add up. */
  additions?: readonly ItemAddition[];
  totalPrice: number;
  notes: string;
  /** What the line holds of the stock, reserved or consumed; absent until stock was first applied. */
  inventoryAppliedQuantity?: number;
  inventoryReservedQuantity: number;
  inventoryConsumedQuantity: number;
  inventoryBatchAllocations?: ItemBatchAllocation[];
  inventoryAppliedAt?: string | undefined;
  inventoryReservedAt?: string | undefined;
  inventoryConsumedAt?: string | undefined;
  deletedAt?: string | null;
  createdAt: string;
  updatedAt: string;
}

/** What a line keeps of the form in which its product is sold. */
export function describeSoldForm({
  id,
  displayName,
  saleUnit,
  conversionFactorToBase,
  pricingPolicy,
}: SaleUnit) {
  return {
    saleUnitId: id,
    saleUnitName: displayName,
    saleUnit,
    saleUnitConversionFactorToBase: conversionFactorToBase,
    saleUnitPricingPolicy: pricingPolicy,
  };
}

export function normalizeEncounterItem(value: unknown): EncounterItem {
  const stored = storedFields<EncounterItem>(value);
  const discountAmount = numberOrZero(stored.discountAmount);
  // As the texts that some imports left, "2" and another one would make 21.
  const quantity = parseLocaleDecimal(stored.quantity) ?? 0;
  const unitPrice = parseLocaleDecimal(stored.unitPrice) ?? 0;
  return {
    ...toEncounterItemRow(stored as EncounterItem),
    // A line without them would keep its visit from being saved, billed or cancelled.
    ...textFields(stored, ['encounterId', 'catalogItemId', 'catalogItemName', 'catalogItemCode']),
    quantity,
    unitPrice,
    discountAmount,
    totalPrice:
      typeof stored.totalPrice === 'number'
        ? stored.totalPrice
        : roundToTwoDecimals(unitPrice * quantity - discountAmount),
    notes: typeof stored.notes === 'string' ? stored.notes : '',
  };
}

/**
 * As somebody entered them. In the order of their random ids, papers mixed up a long stay, and the yearly vaccine got the date
 * of a booster.
 */
export function sortByEntry(items: readonly EncounterItem[]): EncounterItem[] {
  return items.toSorted((a, b) => compareCodeUnits(a.createdAt, b.createdAt));
}

/** Every row holds both quantities, also when the line was built before any stock moved. */
export function toEncounterItemRow(item: EncounterItem): EncounterItem {
  return {
    ...item,
    inventoryReservedQuantity: numberOrZero(item.inventoryReservedQuantity),
    inventoryConsumedQuantity: numberOrZero(item.inventoryConsumedQuantity),
  };
}
