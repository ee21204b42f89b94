import { appendNoteLine, normalizeBatchClose } from '@/finance/model/batch-close.ts';
import {
  type BatchCloseDuplicateGroup,
  DUPLICATE_BATCH_CLOSE_REASON,
  planCompetingBatchCloseReconciliation,
} from '@/finance/model/batch-close-duplicates.ts';
import { type Charge, normalizeCharge } from '@/finance/model/charge.ts';
import { balanceOfCharge } from '@/finance/model/charge-balance.ts';
import { enteredIdOf, nameCopies, nameCopy } from '@/finance/model/moved-payments.ts';
import { isPaymentReversal, listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { normalizeInstallment, type Payment } from '@/finance/model/receivables.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { fromCents, sumCents, sumMoney, toCents } from '@/lib/money.ts';
import type { PulledRows } from '@/store/types.ts';
import type { Encounter } from '../model/encounter.ts';
import { EncounterLifecycle } from '../model/lifecycle.ts';
import { isOpenEncounterStatus } from '../model/status.ts';
import type { EncounterSurroundings } from './surroundings.ts';

type ReconciliationDependencies = Omit<EncounterSurroundings, 'inventory'>;

const SYSTEM = { id: 'system', login: 'system' };

/**
 * Two devices that close the same visits without a network each make a batch of them, and the client would owe both.
 * Every device finds that out by itself, and comes to the same result.
 */
export class BatchCloseReconciliation {
  private readonly deps: ReconciliationDependencies;

  constructor(deps: ReconciliationDependencies) {
    this.deps = deps;
  }

  async *settle(pulled: PulledRows) {
    const { stores } = this.deps;
    const batches = [...(await stores.batchCloses.getMany(pulled('batchCloses'))).values()];
    const charges = [...(await stores.charges.getMany(pulled('charges'))).values()];
    const visits = [...(await stores.encounters.getMany(pulled('encounters'))).values()];
    const billed = [...batches, ...charges.filter(({ batchCloseId }) => batchCloseId), ...visits];
    for (const clientId of new Set(billed.map((each) => each.clientId))) yield () => this.reconcile(clientId);
  }

  private async reconcile(clientId: string): Promise<void> {
    const { stores, charges, transaction } = this.deps;
    if ((await stores.batchCloses.listByClient(clientId)).length < 2) return;
    const now = new Date().toISOString();
    const readBills = async () => {
      const billed = await stores.charges.listByClient(clientId);
      const known = new Set(billed.map(({ batchCloseId }) => batchCloseId));
      // Another device may still be sending a batch's charge: by the batch alone, both would take each other's out of use.
      const batchCloses = (await stores.batchCloses.listByClient(clientId)).filter(({ id }) => known.has(id));
      return { batchCloses, charges: billed, installments: [], now };
    };
    // Most clients have one batch a month, and none twice: that takes no transaction.
    if (planCompetingBatchCloseReconciliation(await readBills()).length === 0) return;
    await transaction.run(async () => {
      const bills = await readBills();
      const installments = await stores.installments.listByClient(clientId);
      const reopened = await charges.listEmptied(bills.batchCloses.filter(isInForce));
      const emptied = reopened.map(({ id }) => id);
      for (const group of planCompetingBatchCloseReconciliation({ ...bills, installments, emptied })) {
        const standing = bills.batchCloses.find(({ id }) => id === group.canonicalBatchClose.id);
        // Until then nobody can tell whether it was reopened: another one would give way to it for nothing.
        if (standing && (await charges.haveVisitsArrived(standing))) await this.merge(group);
      }
    });
  }

  /**
   * Somebody may have taken a payment for a visit without knowing that its bill had been replaced. Their device finds out
   * as the bill comes back to it.
   */
  async moveMoney(charge: Charge, toChargeId: string): Promise<void> {
    const { stores, records } = this.deps;
    // What exceeded the earlier bill is the client's already, and must not pay this one as well.
    for (const credit of await stores.clientCredits.listByOriginCharge(charge.id))
      await records.clientCredits.put({ ...credit, originChargeId: toChargeId });
    await this.carryPaymentsOver(charge, toChargeId);
  }

  private async merge(group: BatchCloseDuplicateGroup): Promise<void> {
    const { records, encounterRecords } = this.deps;
    const standing = normalizeBatchClose(group.canonicalBatchClose);
    const batches = group.supersededBatchCloses.map(normalizeBatchClose);
    const charges = group.supersededCharges.map(normalizeCharge);
    for (const batch of batches) await records.batchCloses.put(batch);
    for (const charge of charges) await records.charges.put(charge);
    for (const installment of group.supersededInstallments.map(normalizeInstallment)) {
      await records.installments.put(installment);
    }
    const standingChargeId = group.canonicalChargeId;
    if (standingChargeId) for (const charge of charges) await this.moveMoney(charge, standingChargeId);
    for (const batch of batches) {
      for (const id of batch.encounterIds) await this.relink(id);
      await encounterRecords.audit(SYSTEM, new Date().toISOString(), {
        entityName: 'batch_close',
        entityId: batch.id,
        eventType: 'batch_close_duplicate_reconciled',
        payload: {
          canonicalBatchCloseId: standing.id,
          canonicalBatchNumber: standing.batchNumber,
          canonicalChargeId: standingChargeId,
          reason: DUPLICATE_BATCH_CLOSE_REASON,
        },
      });
    }
  }

  /** A client who paid on the bill that goes has paid. */
  private async carryPaymentsOver(replaced: Charge, standingChargeId: string): Promise<void> {
    const { stores, charges } = this.deps;
    const payments = await stores.payments.listByCharge(replaced.id);
    const charge = payments.length > 0 ? await stores.charges.getById(standingChargeId) : undefined;
    if (!charge) return;
    const bill = await charges.complete(charge);
    // Where batches shared visits, any bill of the client may have the money by now.
    const ofClient = (await stores.charges.listByClient(charge.clientId)).filter(
      ({ supersededAt }) => !supersededAt,
    );
    const counted = nameCopies(await stores.payments.listOfCharges(ofClient.map(({ id }) => id)), payments);
    const onBill = counted.filter(({ chargeId }) => chargeId === standingChargeId);
    let left = toCents(charge.totalAmount) - toCents(balanceOfCharge(bill).paidAmount);
    // Two devices that closed the same visits each noted what the client paid then: it was received once.
    const areBatches = replaced.batchCloseId && charge.batchCloseId;
    const noted = areBatches ? sumNotedOnlyOn(bill.payments, payments) : 0;
    let notedLeft = noted;
    const carried = carryReversals(payments, onBill);
    const differences: Record<string, number> = {};
    for (const payment of listEffectivePayments(payments)) {
      const enteredAs = enteredIdOf(payment);
      if (counted.some((each) => enteredIdOf(each) === enteredAs)) continue;
      const isNotedTwice = noted > 0 && isNotedAtClosing(payment);
      const amount = toCents(payment.amount);
      const same = isNotedTwice ? Math.min(amount, notedLeft) : 0;
      const cents = isNotedTwice ? Math.min(amount - same, left) : amount;
      notedLeft -= same;
      if (cents <= 0) continue;
      left -= cents;
      const id = nameCopy(payment, standingChargeId);
      const notes = appendNoteLine(payment.notes, `Transferido da cobrança duplicada ${replaced.id}.`);
      carried.push({
        ...payment,
        id,
        enteredAs,
        chargeId: standingChargeId,
        amount: fromCents(cents),
        notes,
      });
      const difference = replaced.paymentDifferences?.[payment.id];
      if (difference && !isNotedTwice) differences[id] = difference;
    }
    if (carried.length === 0) return;
    const settled = {
      ...charge,
      totalAmount: sumMoney([charge.totalAmount, ...Object.values(differences)]),
      paymentDifferences: { ...charge.paymentDifferences, ...differences },
    };
    await charges.addPayments({ ...bill, charge: settled }, carried, new Date().toISOString());
  }

  /** For a visit whose batch gave way, maybe before the visit itself had arrived. */
  async relink(id: string): Promise<void> {
    const { stores, records, charges } = this.deps;
    const visit = await stores.encounters.getById(id);
    const batch = await stores.batchCloses.getById(visit?.batchCloseGroupId ?? '');
    const standing = await stores.batchCloses.getById(batch?.supersededByBatchId ?? '');
    if (!standing || !isInForce(standing)) return;
    if (standing.encounterIds.includes(id)) {
      const { id: batchCloseGroupId, chargeId = null } = standing;
      await records.encounters.carryOver(id, ({ financialSnapshot, ...encounter }) => ({
        ...encounter,
        batchCloseGroupId,
        financialSnapshot: financialSnapshot && { ...financialSnapshot, chargeId },
      }));
      return;
    }
    const [own] = await charges.listLive(id);
    await records.encounters.carryOver(id, (stored) => leaveBatch(stored, own));
  }
}

/** The batch that stands doesn't bill it. Somebody may have billed it alone by then, or reopened the other batch. */
function leaveBatch(visit: Encounter, own: Charge | undefined): Encounter {
  if (own && !isOpenEncounterStatus(visit.status)) return EncounterLifecycle.closeAgain(visit, own);
  const unbilled = { completedAt: null, batchCloseGroupId: null, financialSnapshot: null };
  return isOpenEncounterStatus(visit.status)
    ? { ...visit, ...unbilled }
    : EncounterLifecycle.transitionStatus(visit, 'batch_pending', unbilled);
}

/** In cents, also what was given back since: else the other bill's would take its place. */
function sumNotedOnlyOn(bill: readonly Payment[], other: readonly Payment[]): number {
  const known = new Set(other.map(enteredIdOf));
  const noted = bill.filter((payment) => isNotedAtClosing(payment) && !known.has(enteredIdOf(payment)));
  return sumCents(noted.map(({ amount }) => amount));
}

/** Not entered by anybody: it follows from how the visits were closed. */
function isNotedAtClosing(payment: Payment): boolean {
  const entered = enteredIdOf(payment);
  return /^payment_(auto_)?inst_/.test(entered) && !entered.endsWith('_carried');
}

/** Somebody gave money back without knowing that it counted on another charge by then. */
function carryReversals(replaced: readonly Payment[], standing: readonly Payment[]): Payment[] {
  return replaced.filter(isPaymentReversal).flatMap((reversal) => {
    const reversed = replaced.find(({ id }) => id === reversal.reversalOfPaymentId);
    const counted = listEffectivePayments(standing).find(
      (known) => reversed && enteredIdOf(known) === enteredIdOf(reversed),
    );
    if (!counted) return [];
    const { id: reversalOfPaymentId, chargeId, amount } = counted;
    const id = `payment_reversal_${reversalOfPaymentId}`;
    return [{ ...reversal, id, chargeId, amount: -amount, reversalOfPaymentId }];
  });
}
