import { appendNoteLine, type BatchClose } from '@/finance/model/batch-close.ts';
import type { Charge } from '@/finance/model/charge.ts';
import { type ChargeRecords, settleCharge } from '@/finance/model/charge-balance.ts';
import { settleExcess } from '@/finance/model/excess-credits.ts';
import { readBilledAmount } from '@/finance/model/paid-before.ts';
import {
  deriveChargeStatus,
  deriveInstallmentStatus,
  listEffectivePayments,
} from '@/finance/model/receivable-rules.ts';
import { isInForce, NO_CANCELLATION } from '@/finance/model/supersession.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Encounter } from '../model/encounter.ts';
import { receivedSoFar } from '../model/finalize-financials.ts';
import { EncounterLifecycle } from '../model/lifecycle.ts';
import { createReopenedFinancialContext } from '../model/reopened-financials.ts';
import { isFinalizedEncounterStatus, isOpenEncounterStatus } from '../model/status.ts';
import { EarlierBills } from './earlier-bills.ts';
import { isKnownTo } from './encounter-charges.ts';
import type { EncounterSurroundings } from './surroundings.ts';

const BILLED_TWICE = 'Cancelada automaticamente: o atendimento foi cobrado em dois aparelhos.';

export interface BillSettlementDependencies extends EncounterSurroundings {
  /** Moves what was paid on a charge that gives way, and doesn't count elsewhere by now. */
  moveMoney(from: Charge, toChargeId: string): Promise<void>;
  /** Leaves a batch that gave way to another one. */
  relink(visitId: string): Promise<void>;
}

/** Oldest first. */
interface ClientBatches {
  batches: readonly BatchClose[];
  /** Of them those that the visit's own bill has replaced by now. */
  emptied: readonly BatchClose[];
}

/** Two people billed one visit, or took money for it, without knowing of each other: one bill stands, and has all of it. */
export class BillSettlement {
  private readonly deps: BillSettlementDependencies;
  private readonly earlierBills: EarlierBills;

  constructor(deps: BillSettlementDependencies) {
    this.deps = deps;
    this.earlierBills = new EarlierBills(deps);
  }

  /** Gives the visit: one that was cancelled while somebody was paid for it is closed again. */
  async settle(stored: Encounter, now: string): Promise<Encounter> {
    const visit = stored.status === 'cancelled' ? await this.closeIfPaid(stored) : stored;
    const batches = (await this.deps.stores.batchCloses.listByClient(visit.clientId)).sort(
      (a, b) => compareCodeUnits(a.createdAt, b.createdAt) || compareCodeUnits(a.id, b.id),
    );
    const emptied = await this.listEmptied(visit, batches);
    if (isOpenEncounterStatus(visit.status)) {
      await this.rememberBatch(visit, emptied);
      await this.collectPayments(visit, batches);
      await this.settlePutAside(visit.id, now);
    } else if (emptied.length > 0) await this.earlierBills.supersede(emptied, [], now);
    if (isFinalizedEncounterStatus(visit.status)) await this.settleBill(visit, { batches, emptied }, now);
    return visit;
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
  private async settleBill(
    visit: Encounter,
    { batches, emptied }: ClientBatches,
    now: string,
  ): Promise<void> {
    const { stores, charges, moveMoney } = this.deps;
    const own = await charges.listLive(visit.id);
    const ofBatch = visit.status === 'batch_finalized' ? await charges.findOfBatch(visit) : undefined;
    // Of several owners the visit's client has paid for it, if anybody has.
    const isOfClient = ({ clientId }: Charge) => Number(clientId === visit.clientId);
    const [latest] = own.toSorted(
      (a, b) =>
        compareCodeUnits(b.createdAt, a.createdAt) ||
        isOfClient(b) - isOfClient(a) ||
        compareCodeUnits(a.id, b.id),
    );
    const standing = ofBatch ?? latest ?? (await this.takeUpNamed(visit, now));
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
    const ofEmptied = await stores.charges.getMany(emptied.flatMap(({ chargeId }) => chargeId ?? []));
    for (const charge of ofEmptied.values()) await moveMoney(charge, standing.id);
    const others = batches.filter((batch) => !emptied.includes(batch));
    if (ofBatch) await this.collectPayments(visit, others);
    else if (standing.ownerSplitGroupId) {
      // Somebody may have been paid on the one bill that gave way to those of the owners.
      const replaced = (await stores.charges.listByEncounter(visit.id)).filter(
        (charge) => charge.supersededAt,
      );
      for (const charge of replaced) await moveMoney(charge, standing.id);
    }
    await this.followClient(visit, standing);
    const stored = await stores.charges.getById(standing.id);
    if (!stored) return;
    const bill = await charges.complete(stored);
    await this.nameAmount(visit, bill);
    await this.settleCredits(bill, now);
    const isOfOtherOwner = ({ id, ownerSplitGroupId }: Charge) =>
      ownerSplitGroupId === standingGroup && id !== standing.id;
    for (const charge of own.filter(isOfOtherOwner))
      await this.settleCredits(await charges.complete(charge), now);
  }

  /** Money may have been given back elsewhere: the visit's next bill would count the credit that had come of it as paid. */
  private async settlePutAside(visitId: string, now: string): Promise<void> {
    const { encounterRecords, charges } = this.deps;
    const reopened = await charges.findReopened(await encounterRecords.find(visitId));
    if (reopened) await this.settleCredits(reopened, now);
  }

  private async settleCredits(bill: ChargeRecords, now: string): Promise<void> {
    for (const credit of settleExcess(bill, now)) await this.deps.records.clientCredits.put(credit);
  }

  /** Two people billed the visit for what they knew of it. Only by what the standing bill comes to does the rest show as unbilled. */
  private async nameAmount({ id, financialSnapshot: named }: Encounter, bill: ChargeRecords): Promise<void> {
    const { id: chargeId, encounterId, ownerSplitGroupId, netAmount = 0, paidAmount } = bill.charge;
    const isOwn = encounterId === id && !ownerSplitGroupId;
    const billed = readBilledAmount(bill);
    const isNamed = named?.chargeId === chargeId && named.totalAmount === billed;
    if (!named || !isOwn || netAmount === 0 || isNamed) return;
    const financialSnapshot = { ...named, ...receivedSoFar(billed, paidAmount), chargeId };
    await this.deps.records.encounters.carryOver(id, (stored) => ({ ...stored, financialSnapshot }));
  }

  /**
   * Two devices each took another one of the visit's bills out of use, or the batch that had replaced its bill was reopened:
   * the one that the visit names stands.
   */
  private async takeUpNamed(visit: Encounter, now: string): Promise<Charge | undefined> {
    const { stores, records } = this.deps;
    const bills = await stores.charges.listByEncounter(visit.id);
    // Finance cancels for good, and leaves no time of it.
    const replaced = bills.filter(({ cancelledAt }) => cancelledAt);
    const named = replaced.find(({ id }) => id === visit.financialSnapshot?.chargeId);
    const isDecided = replaced.length > 1 || isKnownTo(visit, named?.fieldHlc?.['cancelledAt']);
    if (!named || !isDecided) return undefined;
    // Without them nobody could pay it.
    for (const installment of await stores.installments.listByCharge(named.id)) {
      if (installment.cancelledAt !== named.cancelledAt) continue;
      const open = { ...installment, ...NO_CANCELLATION, status: 'open' } as const;
      await records.installments.put({ ...open, status: deriveInstallmentStatus(open, now) });
    }
    return records.charges.put(takenUp(named));
  }

  /** Batches that still ask for the visit, but close none: they were reopened, and something else became of their visits. */
  private async listEmptied(visit: Encounter, batches: readonly BatchClose[]): Promise<BatchClose[]> {
    const { stores, charges } = this.deps;
    const closedIn = visit.status === 'batch_finalized' ? visit.batchCloseGroupId : null;
    const live = batches.filter(
      (batch) => batch.id !== closedIn && isInForce(batch) && batch.encounterIds.includes(visit.id),
    );
    const bills = await stores.charges.getMany(live.flatMap(({ chargeId }) => chargeId ?? []));
    return charges.listEmptied(live.filter(({ chargeId }) => isAsking(bills.get(chargeId ?? ''))));
  }

  /** Only by what the visit remembers does its next bill take the place of such a batch. */
  private async rememberBatch(visit: Encounter, [batch]: readonly BatchClose[]): Promise<void> {
    const { stores, charges, records } = this.deps;
    if (!batch || (await charges.findReopened(visit))) return;
    const charge = await stores.charges.getById(batch.chargeId ?? '');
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
   * Where several batches did, the first has what was paid before; where the visit's batch gave way to one without it, that
   * one has.
   */
  private async collectPayments({ id }: Encounter, batches: readonly BatchClose[]): Promise<void> {
    const { stores, moveMoney } = this.deps;
    const ofVisit = batches.filter(({ encounterIds }) => encounterIds.includes(id));
    const bills = [
      ...(await stores.charges.listByEncounter(id)),
      ...(await stores.charges.getMany(ofVisit.flatMap(({ chargeId }) => chargeId ?? []))).values(),
    ];
    for (const charge of bills.filter(({ supersededAt }) => supersededAt)) {
      const standing = batches.filter((batch) => isInForce(batch) && batch.chargeId !== charge.id);
      const findOf = (visits: readonly string[]) =>
        standing.find(({ encounterIds }) => encounterIds.some((visit) => visits.includes(visit)))?.chargeId;
      const former = ofVisit.find((batch) => batch.id === charge.batchCloseId);
      const first =
        findOf(former?.encounterIds ?? [id]) ?? findOf(ofVisit.flatMap(({ encounterIds }) => encounterIds));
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
}

function isAsking(bill: Charge | undefined): boolean {
  return bill !== undefined && isInForce(bill);
}

function takenUp(charge: Charge): Charge {
  const open = { ...charge, ...NO_CANCELLATION, status: 'pending' } as const;
  return { ...open, status: deriveChargeStatus(open) };
}
