import { findLastMover } from '@/catalog/model/last-mover.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { appendNoteLine, type BatchClose } from '@/finance/model/batch-close.ts';
import type { Charge } from '@/finance/model/charge.ts';
import { settleCharge } from '@/finance/model/charge-balance.ts';
import { settleExcess } from '@/finance/model/excess-credits.ts';
import { deriveChargeStatus, listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { isInForce, NO_CANCELLATION } from '@/finance/model/supersession.ts';
import { groupBy } from '@/lib/group-by.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { PulledRows } from '@/store/types.ts';
import { isRootEncounter } from '../model/animal-group.ts';
import type { Encounter } from '../model/encounter.ts';
import { stockModeOf } from '../model/inventory-state.ts';
import { EncounterLifecycle } from '../model/lifecycle.ts';
import { createReopenedFinancialContext } from '../model/reopened-financials.ts';
import { isFinalizedEncounterStatus, isOpenEncounterStatus } from '../model/status.ts';
import { EarlierBills } from './earlier-bills.ts';
import type { EncounterSurroundings } from './surroundings.ts';

const BILLED_TWICE = 'Cancelada automaticamente: o atendimento foi cobrado em dois aparelhos.';

interface SettlementDependencies extends EncounterSurroundings {
  /** Moves what was paid on a charge that gives way, and doesn't count elsewhere by now. */
  moveMoney(from: Charge, toChargeId: string): Promise<void>;
  getDeviceId(): string;
}

/**
 * Two people did something to one visit without a network, each of it right by itself. What the visit then says decides
 * about its bill, its vaccinations and its stock. Every device finds that out by itself, and comes to the same result.
 */
export class VisitSettlement {
  private readonly deps: SettlementDependencies;
  private readonly earlierBills: EarlierBills;

  constructor(deps: SettlementDependencies) {
    this.deps = deps;
    this.earlierBills = new EarlierBills(deps);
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
    const { stores, vaccinations } = this.deps;
    const stored = await stores.encounters.getById(id);
    if (!stored || stored.deletedAt || !isRootEncounter(stored)) return;
    const now = new Date().toISOString();
    const visit = stored.status === 'cancelled' ? await this.closeIfPaid(stored) : stored;
    if (isFinalizedEncounterStatus(visit.status)) await this.settleBill(visit, now);
    if (isOpenEncounterStatus(visit.status)) {
      await this.rememberBatch(visit);
      await this.collectPayments(visit);
    }
    if (visit.status === 'cancelled') await this.putEmptiedAside(visit, now);
    await vaccinations.settle(visit, now);
    await this.settleStock(visit, now);
  }

  /** While it holds money, a visit can't be cancelled. */
  private async closeIfPaid(visit: Encounter): Promise<Encounter> {
    const { charges, encounterRecords } = this.deps;
    const active = await charges.findActive(visit);
    const bill = active ? await charges.complete(active) : await charges.findReopened(visit);
    // Emptied before it was cancelled, its money became the client's credit.
    if (!bill || settleCharge(bill).paidAmount <= 0) return visit;
    if (!active)
      await charges.store({ ...bill, charge: takenUp(bill.charge), installments: [], payments: [] });
    return encounterRecords.storeWithChildren(EncounterLifecycle.closeAgain(visit, bill.charge));
  }

  /** One bill stands: the batch's, or else the latest. */
  private async settleBill(visit: Encounter, now: string): Promise<void> {
    const { stores, charges, records, moveMoney } = this.deps;
    const own = await charges.listLive(visit.id);
    const ofBatch = visit.status === 'batch_finalized' ? await charges.findOfBatch(visit) : undefined;
    const [latest] = own.toSorted(
      (a, b) => compareCodeUnits(b.createdAt, a.createdAt) || compareCodeUnits(a.id, b.id),
    );
    const standing = ofBatch ?? latest ?? (await this.takeUpNamed(visit));
    if (!standing) return;
    const standingGroup = standing.ownerSplitGroupId ?? standing.id;
    for (const charge of own) {
      if ((charge.ownerSplitGroupId ?? charge.id) === standingGroup) continue;
      const { installments } = await charges.complete(charge);
      const supersededAt = visit.completedAt ?? now;
      const notes = appendNoteLine(charge.notes, BILLED_TWICE);
      await charges.cancelWith(charge, { notes, supersededAt, cancelledAt: supersededAt }, installments, {});
      await moveMoney(charge, standing.id);
    }
    for (const charge of await this.putEmptiedAside(visit, now)) await moveMoney(charge, standing.id);
    if (ofBatch) await this.collectPayments(visit);
    await this.followClient(visit, standing);
    const bill = await stores.charges.getById(standing.id);
    if (!bill) return;
    for (const credit of settleExcess(await charges.complete(bill), now))
      await records.clientCredits.put(credit);
  }

  /**
   * Two devices each took another one of the visit's bills out of use, or the batch that had replaced its bill was reopened:
   * the one that the visit names stands.
   */
  private async takeUpNamed({ financialSnapshot }: Encounter): Promise<Charge | undefined> {
    const { stores, records } = this.deps;
    const charge = await stores.charges.getById(financialSnapshot?.chargeId ?? '');
    // Finance cancels for good, and leaves no time of it.
    return charge?.cancelledAt ? records.charges.put(takenUp(charge)) : undefined;
  }

  /** Batches that still ask for the visit, but close none: they were reopened, and something else became of their visits. */
  private async listEmptied(visit: Encounter): Promise<BatchClose[]> {
    const { stores, charges } = this.deps;
    const closedIn = visit.status === 'batch_finalized' ? visit.batchCloseGroupId : null;
    const live = (await stores.batchCloses.listByClient(visit.clientId)).filter(
      (batch) => batch.id !== closedIn && isInForce(batch) && batch.encounterIds.includes(visit.id),
    );
    const closed = await Promise.all(live.map((batch) => charges.listClosedIn(batch)));
    return live.filter((_, place) => closed[place]?.length === 0);
  }

  /** Gives what they asked for. */
  private async putEmptiedAside(visit: Encounter, now: string): Promise<Charge[]> {
    const batches = await this.listEmptied(visit);
    if (batches.length > 0) await this.earlierBills.supersede(batches, [], now);
    const bills = await this.deps.stores.charges.getMany(batches.flatMap(({ chargeId }) => chargeId ?? []));
    return [...bills.values()];
  }

  /** Only by what the visit remembers does its next bill take the place of such a batch. */
  private async rememberBatch(visit: Encounter): Promise<void> {
    const { stores, charges, records } = this.deps;
    if (await charges.findReopened(visit)) return;
    const [batch] = await this.listEmptied(visit);
    const charge = await stores.charges.getById(batch?.chargeId ?? '');
    if (!charge) return;
    const { payments } = await charges.complete(charge);
    const reopenedFinancialContext = createReopenedFinancialContext(
      charge,
      listEffectivePayments(payments),
      visit.updatedAt,
    );
    await records.encounters.carryOver(visit.id, (stored) => ({
      ...stored,
      raw: { ...stored.raw, reopenedFinancialContext },
    }));
  }

  /**
   * Somebody may have taken a payment without knowing that a batch had replaced the visit's bill, or its earlier batch.
   * Where several batches did, the first has what was paid before.
   */
  private async collectPayments({ id, clientId }: Encounter): Promise<void> {
    const { stores, moveMoney } = this.deps;
    const batches = (await stores.batchCloses.listByClient(clientId)).toSorted(
      (a, b) => compareCodeUnits(a.createdAt, b.createdAt) || compareCodeUnits(a.id, b.id),
    );
    const ofBatches = batches.filter(({ encounterIds }) => encounterIds.includes(id));
    const bills = [
      ...(await stores.charges.listByEncounter(id)),
      ...(await stores.charges.getMany(ofBatches.flatMap(({ chargeId }) => chargeId ?? []))).values(),
    ];
    for (const charge of bills.filter(({ supersededAt }) => supersededAt)) {
      const former = batches.find((batch) => batch.id === charge.batchCloseId);
      const [first] = batches
        .filter(
          (batch) =>
            isInForce(batch) &&
            batch.encounterIds.some((visit) => visit === id || former?.encounterIds.includes(visit)),
        )
        .flatMap(({ chargeId }) => (chargeId && chargeId !== charge.id ? chargeId : []));
      if (first) await moveMoney(charge, first);
    }
  }

  /** Somebody corrected the visit's client, or merged two, while it was billed or paid elsewhere. */
  private async followClient(visit: Encounter, charge: Charge): Promise<void> {
    const { stores, charges, records } = this.deps;
    if (charge.ownerSplitGroupId) return;
    const { installments, credits } = await charges.complete(charge);
    const batch = charge.batchCloseId ? await stores.batchCloses.getById(charge.batchCloseId) : undefined;
    const billed = await stores.encounters.getMany(batch?.encounterIds ?? [visit.id]);
    const isMoved =
      visit.financialSnapshot?.clientId === charge.clientId &&
      [...billed.values()].every(({ clientId }) => clientId === visit.clientId);
    const { clientId, clientName } = isMoved ? visit : charge;
    const isElsewhere = (record: { clientId: string }) => record.clientId !== clientId;
    const follow = <Row extends object>(record: Row): Row => ({ ...record, clientId, clientName });
    if (isElsewhere(charge)) await records.charges.carryOver(charge.id, follow);
    if (batch && isElsewhere(batch)) await records.batchCloses.carryOver(batch.id, follow);
    for (const { id } of installments.filter(isElsewhere)) await records.installments.carryOver(id, follow);
    for (const { id } of credits.filter(isElsewhere)) await records.clientCredits.carryOver(id, follow);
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

function takenUp(charge: Charge): Charge {
  const open = { ...charge, ...NO_CANCELLATION, status: 'pending' } as const;
  return { ...open, status: deriveChargeStatus(open) };
}
