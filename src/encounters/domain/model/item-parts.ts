import type { RecordParts } from '@/sync/model/record-parts.ts';

const SOLD = [
  ...['type', 'catalogItemId', 'catalogItemName', 'catalogItemCode', 'saleUnitId', 'saleUnitName'],
  ...['saleUnit', 'saleUnitConversionFactorToBase', 'saleUnitPricingPolicy'],
];
const PRICE = ['unitPrice', 'manuallyEditedPrice', 'referenceCost'];

/** One person corrects the quantity of a line while another takes something off its price. */
export const ITEM_PARTS: RecordParts = {
  entries: ['additions'],
  sums: { of: 'additions', fields: ['quantity', 'discountAmount'] },
  texts: [],
  joinedTexts: ['notes'],
  together: [
    [
      ...['inventoryAppliedQuantity', 'inventoryReservedQuantity', 'inventoryConsumedQuantity'],
      ...['inventoryBatchAllocations', 'inventoryAppliedAt', 'inventoryReservedAt', 'inventoryConsumedAt'],
    ],
    SOLD,
    PRICE,
    ['quantity'],
    ['discountAmount'],
    // A line that somebody removed comes back with a later correction. Whoever bills or cancels its visit only moves its
    // stock, and knows nothing of that.
    ['deletedAt', 'additions', 'quantity', 'discountAmount', ...PRICE, ...SOLD],
  ],
};
