/*
 * Reads a visit and its stored lines, lets the reconciler bring them to the stock mode that
 * follows from the visit, and returns the lines with texts for what fell short. Reading and
 * reconciling share one transaction, so the mode and the lines fit together.
 */
import { answer } from '@/lib/refusal.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { stockModeOf } from '../model/inventory-state.ts';
import { describeItemDeficit } from '../model/stock-alert-texts.ts';
import type { EncounterInventoryReconciler } from './encounter-inventory.ts';
import type { EncounterRecords } from './encounter-records.ts';

interface ApplyInventoryDependencies {
  stores: Pick<Stores, 'encounterItems'>;
  encounterRecords: EncounterRecords;
  inventory: EncounterInventoryReconciler;
  transaction: TransactionRunner;
}

export interface ApplyInventoryInput {
  encounterId: string;
  /** Where further stock is taken from; without it, from where the stored visit says. */
  consumptionLocationId?: string | undefined;
}

/** Brings all lines of a visit to the stock that its status asks for. */
export class ApplyEncounterItemInventoryUseCase {
  private readonly deps: ApplyInventoryDependencies;

  constructor(deps: ApplyInventoryDependencies) {
    this.deps = deps;
  }

  execute({ encounterId, consumptionLocationId }: ApplyInventoryInput) {
    const { stores, encounterRecords, inventory, transaction } = this.deps;
    return answer(() =>
      transaction.run(async () => {
        const encounter = await encounterRecords.find(encounterId);
        const stored = await stores.encounterItems.listByEncounter(encounterId);
        // A location given by the caller goes before the stored one. `??` falls back on null and
        // undefined alone, so an empty text would be passed on as the location.
        const { items, alerts } = await inventory.reconcile(stored, {
          mode: stockModeOf(encounter),
          locationId: consumptionLocationId ?? encounter.consumptionLocationId,
          now: new Date().toISOString(),
        });
        // A shortage is reported beside the lines and does not turn the answer into a refusal
        // here.
        return { items, stockAlerts: alerts.map(describeItemDeficit) };
      }),
    );
  }
}
