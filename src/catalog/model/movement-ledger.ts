import type { InventoryMovement } from './stock-types.ts';

/** What use cases need of the ledger of stock; the container gives it to them. */
export interface MovementLedger {
  record(movements: readonly InventoryMovement[], now: string): Promise<void>;
}
