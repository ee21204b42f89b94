import { compareCodeUnits } from '@/lib/sorting.ts';
import type { InventoryMovement } from './stock-types.ts';

/**
 * The device that has to set the stock of a line right, after several moved it without knowing of each other: what each of
 * them gave back would come back twice. None where only earlier programs did, which name no device.
 */
export function findLastMover(movements: readonly InventoryMovement[]): string | undefined {
  return movements
    .filter(({ deviceId }) => deviceId)
    .toSorted((a, b) => compareCodeUnits(a.createdAt, b.createdAt) || compareCodeUnits(a.id, b.id))
    .at(-1)?.deviceId;
}
