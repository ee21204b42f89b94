import type { RecordParts } from '@/sync/model/record-parts.ts';

/** Whoever bills or cancels a visit moves the stock of its lines, and knows nothing of what others type into them. */
export const ITEM_PARTS: RecordParts = {
  entries: [],
  texts: [],
  together: [
    [
      ...['inventoryAppliedQuantity', 'inventoryReservedQuantity', 'inventoryConsumedQuantity'],
      ...['inventoryBatchAllocations', 'inventoryAppliedAt', 'inventoryReservedAt', 'inventoryConsumedAt'],
    ],
    [
      ...['type', 'catalogItemId', 'catalogItemName', 'catalogItemCode', 'saleUnitId', 'saleUnitName'],
      ...['saleUnit', 'saleUnitConversionFactorToBase', 'saleUnitPricingPolicy', 'quantity', 'unitPrice'],
      ...['manuallyEditedPrice', 'referenceCost', 'discountAmount', 'totalPrice', 'deletedAt'],
    ],
  ],
};
