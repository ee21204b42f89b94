/*
 * Checks how a line's stock fields are read into one state, and that writing a new state clears
 * the old one.
 */
import { expect, it } from 'vitest';
import { buildItemInventoryFields, readEncounterItemStockState } from './item-stock-state.ts';

const nothing = { inventoryReservedQuantity: 0, inventoryConsumedQuantity: 0 };

// Each row gives the stored fields and the mode and quantity expected from them; the applied
// quantity counts only when the other two are 0.
it.each([
  ['a line that never touched stock', nothing, 'none', 0],
  ['an early line that only says "applied"', { ...nothing, inventoryAppliedQuantity: 2 }, 'consumed', 2],
  ['a line that an earlier version reserved', { ...nothing, inventoryReservedQuantity: 3 }, 'reserved', 3],
])('reads %s', (_name, fields, mode, quantity) => {
  expect(readEncounterItemStockState(fields)).toEqual({ mode, quantity, allocations: [] });
});

it('keeps of the lots only those that can be given back', () => {
  // Parsed from text so that malformed entries get past the type checker. Only lot A survives:
  // 1.00004 rounds to 1 and its blank location is dropped.
  const inventoryBatchAllocations = JSON.parse(
    '[{"batchNumber":"A","quantity":1.00004,"locationId":" "},{"quantity":1},{"batchNumber":"B","quantity":0},null]',
  );
  expect(readEncounterItemStockState({ ...nothing, inventoryBatchAllocations }).allocations).toEqual([
    { batchNumber: 'A', quantity: 1 },
  ]);
});

it('leaves nothing of the earlier state on a line that gives its stock back', () => {
  const held = buildItemInventoryFields('consumed', 2, [{ batchNumber: 'A', quantity: 2 }], '2026-01-01');
  // Spread over the held line as a caller would do it: the times must be present as undefined to
  // overwrite the old ones.
  const returned = { ...held, ...buildItemInventoryFields('none', 0, [], '2026-01-02') };
  expect(returned.inventoryConsumedAt).toBeUndefined();
  expect(readEncounterItemStockState(returned)).toEqual({ mode: 'none', quantity: 0, allocations: [] });
});
