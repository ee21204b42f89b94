import { findLastMover } from '@/catalog/model/last-mover.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { groupBy } from '@/lib/group-by.ts';
import type { PulledRows } from '@/store/types.ts';
import { isRootEncounter } from '../model/animal-group.ts';
import type { Encounter } from '../model/encounter.ts';
import { stockModeOf } from '../model/inventory-state.ts';
import { BillSettlement, type BillSettlementDependencies } from './settle-bills.ts';

interface SettlementDependencies extends BillSettlementDependencies {
  getDeviceId(): string;
}

/**
 * Two people did something to one visit without a network, each of it right by itself. What the visit then says decides
 * about its bill, its vaccinations and its stock. Every device finds that out by itself, and comes to the same result.
 */
export class VisitSettlement {
  private readonly deps: SettlementDependencies;
  private readonly bills: BillSettlement;

  constructor(deps: SettlementDependencies) {
    this.deps = deps;
    this.bills = new BillSettlement(deps);
  }

  async *settle(pulled: PulledRows) {
    for (const id of await this.findVisits(pulled))
      yield () => this.deps.transaction.run(() => this.settleVisit(id));
  }

  private async findVisits(pulled: PulledRows): Promise<Set<string>> {
    const { stores } = this.deps;
    const charges = [...(await stores.charges.getMany(pulled('charges'))).values()];
    const batches = await stores.batchCloses.getMany(charges.flatMap((charge) => charge.batchCloseId ?? []));
    const lines = await stores.encounterItems.getMany(pulled('encounterItems'));
    const movements = await stores.inventoryMovements.getMany(pulled('inventoryMovements'));
    return new Set([
      ...pulled('encounters'),
      ...charges.flatMap((charge) => charge.encounterId ?? []),
      ...[...batches.values()].flatMap(({ encounterIds }) => encounterIds),
      ...[...lines.values(), ...movements.values()].map(({ encounterId }) => encounterId),
    ]);
  }

  private async settleVisit(id: string): Promise<void> {
    const { stores, vaccinations, relink } = this.deps;
    await relink(id);
    const stored = await stores.encounters.getById(id);
    if (!stored || stored.deletedAt || !isRootEncounter(stored)) return;
    const now = new Date().toISOString();
    const visit = await this.bills.settle(stored, now);
    await vaccinations.settle(visit, now);
    await this.settleStock(visit, now);
  }

  /** A line's own figures are those of the device that wrote them last; the ledger has what all of them moved. */
  private async settleStock(visit: Encounter, now: string): Promise<void> {
    const { stores, inventory, getDeviceId } = this.deps;
    const movements = await stores.inventoryMovements.listBySource(visit.id);
    const ownLines = [...groupBy(movements, ({ sourceItemId }) => sourceItemId)]
      .filter(([, moved]) => findLastMover(moved) === getDeviceId() && isCountable(moved))
      .map(([id]) => id);
    const lines = [...(await stores.encounterItems.getMany(ownLines)).values()];
    const target = { locationId: visit.consumptionLocationId, now, movements };
    // What a batch bills was used while it waited.
    const mode = visit.status === 'batch_finalized' ? 'consumed' : stockModeOf(visit);
    await inventory.returnStrays(lines, { ...target, mode: 'none' });
    await inventory.reconcile(
      lines.filter(({ deletedAt }) => deletedAt),
      { ...target, mode: 'none' },
    );
    await inventory.reconcile(
      lines.filter(({ deletedAt }) => !deletedAt),
      { ...target, mode },
    );
  }
}

/** Two devices with an earlier program noted one use under one key, and nobody can tell whether the goods went twice. */
function isCountable(movements: readonly InventoryMovement[]): boolean {
  const keys = movements.filter(({ deviceId }) => !deviceId).map(({ idempotencyKey }) => idempotencyKey);
  return new Set(keys).size === keys.length;
}
