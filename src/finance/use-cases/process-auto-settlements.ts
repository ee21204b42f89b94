/*
 * Books payments for installments that have fallen due, where the visit behind the charge was set
 * to be settled automatically. A run gathers candidate charges from the stores, looks up the
 * encounters of each, and settles each charge in a ledger transaction of its own, where the
 * records are read and checked again. Payment ids derive from installment ids, so a repeated run
 * recognises what is already booked. If anything was paid, one entry for the whole run goes to the
 * trail at the end.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { localDateOf } from '@/lib/dates.ts';
import { roundMoney, sumMoney } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import type { Charge } from '../model/charge.ts';
import { balanceOfCharge, createOpeningPayment, openPartOf } from '../model/charge-balance.ts';
import { MONEY_PAYMENT_METHODS, type PaymentMethod } from '../model/receivable-labels.ts';
import { deriveChargeStatus, isChargeOpen, isPaymentReversal } from '../model/receivable-rules.ts';
import { type Installment, PAYMENT_SCHEMA_VERSION, type Payment } from '../model/receivables.ts';
import { isInForce } from '../model/supersession.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import type { FinanceTrail } from './finance-trail.ts';

export interface AutoSettlementResult {
  evaluatedEncounters: number;
  paymentsCreated: number;
  installmentsSettled: number;
  chargesUpdated: number;
  totalAmountSettled: number;
}

export interface AutoSettlementDependencies {
  ledger: ChargeLedger;
  stores: Pick<Stores, 'charges' | 'installments' | 'payments' | 'encounters' | 'batchCloses'>;
  trail: FinanceTrail;
  /** Whether this device knows what the others have received. */
  hasCaughtUp: () => boolean;
}

/**
 * Serves both as the stored statuses to search for and as the recomputed ones that `settle` may
 * still pay.
 */
const UNPAID = ['open', 'overdue', 'partial'] as const;

/** Pays the installments that have fallen due of visits whose bill was to be settled by itself. */
export class ProcessAutoSettlementsUseCase {
  private readonly deps: AutoSettlementDependencies;

  constructor(deps: AutoSettlementDependencies) {
    this.deps = deps;
  }

  /**
   * The clock is read once, so that due dates, time stamps and the trail entry agree even when a
   * run passes midnight.
   */
  async execute({ now = () => new Date().toISOString() } = {}): Promise<AutoSettlementResult> {
    const time = now();
    const settled: Payment[] = [];
    let evaluatedEncounters = 0;
    // What another device received must not be booked a second time.
    const charges = this.deps.hasCaughtUp() ? await this.listChargesWithDueInstallments(time) : [];
    for (const charge of charges) {
      const encounters = await this.listEncountersToSettle(charge);
      evaluatedEncounters += encounters.length;
      // For a batch, the first encounter that qualifies gives the payment method for the whole
      // charge. With none, the charge is left alone.
      const [encounter] = encounters;
      if (encounter) settled.push(...(await this.settle(charge.id, methodOf(encounter), time)));
    }
    // Each payment pays off exactly one installment, so the two counts are the same number.
    // Charges are counted once, however many of their installments were paid.
    const result = {
      evaluatedEncounters,
      paymentsCreated: settled.length,
      installmentsSettled: settled.length,
      chargesUpdated: new Set(settled.map(({ chargeId }) => chargeId)).size,
      totalAmountSettled: sumMoney(settled.map(({ amount }) => amount)),
    };
    if (settled.length > 0) await this.recordRun(settled, result, time);
    return result;
  }

  private async listChargesWithDueInstallments(now: string): Promise<Charge[]> {
    const { installments, charges } = this.deps.stores;
    // Keyed by charge, because one charge can turn up under several statuses and pages: with one
    // installment overdue and another partial it would otherwise be listed twice.
    const found = new Map<string, Charge>();
    for (const status of UNPAID) {
      for await (const unpaid of installments.pagesByStatus(status)) {
        const due = unpaid.filter((installment) => isDue(installment, now));
        const billed = await charges.getMany([...new Set(due.map(({ chargeId }) => chargeId))]);
        for (const charge of billed.values()) found.set(charge.id, charge);
      }
    }
    return [...found.values()].filter(takesSettlements);
  }

  /** A batch's charge names no encounter: they stand in the batch. */
  private async listEncountersToSettle(charge: Charge): Promise<Encounter[]> {
    const { encounters, batchCloses } = this.deps.stores;
    const batchClose = charge.batchCloseId ? await batchCloses.getById(charge.batchCloseId) : undefined;
    const ids = charge.encounterId ? [charge.encounterId] : (batchClose?.encounterIds ?? []);
    const found = await Promise.all(ids.map((id) => encounters.getById(id)));
    // Leaves out encounters that are missing, deleted or billed by check, and those whose snapshot
    // names another charge: a visit counts only for the charge that its own bill points to.
    return found
      .filter((encounter) => encounter !== undefined)
      .filter((encounter) => !encounter.deletedAt && methodOf(encounter) !== 'check')
      .filter(
        ({ financialSnapshot: bill }) => bill?.settlementMode === 'auto' && bill.chargeId === charge.id,
      );
  }

  private async settle(chargeId: string, method: PaymentMethod, now: string): Promise<Payment[]> {
    return this.deps.ledger.run(async () => {
      // Read again inside the transaction, since the charge may have been paid or replaced after
      // the candidates were gathered. A single reversal among the payments keeps the whole charge
      // out, not just the installment it concerns.
      const records = await this.deps.ledger.read(chargeId);
      if (!records || !takesSettlements(records.charge) || records.payments.some(isPaymentReversal))
        return [];
      const balance = balanceOfCharge(records, now);
      const paidIds = new Set(records.payments.map(({ id }) => id));
      // Status and open part come from the computed balance, not from the stored installments. An
      // installment of 100 with 30 paid on it gets a payment of 70; one that already has its
      // automatic payment gets none.
      const payments = balance.installments
        .filter((installment) => isOneOf(UNPAID, installment.status) && isDue(installment, now))
        .filter((installment) => openPartOf(installment) > 0 && !paidIds.has(automaticPaymentId(installment)))
        .map((installment) => createAutomaticPayment(installment, method, now));
      if (payments.length === 0) return [];
      // The new paid amount has to be in place before `deriveChargeStatus` sees the charge. With
      // 100 paid of 300 and a second 100 due now, it judges by 200.
      const charge = {
        ...balance.charge,
        paidAmount: roundMoney(balance.paidAmount + sumMoney(payments.map(({ amount }) => amount))),
        updatedAt: now,
      };
      // Installments are compared by identity: `payOff` hands back the same object when it has no
      // payment for it, so untouched ones are not written. Those that the balance has rebuilt are
      // written as well.
      await this.deps.ledger.write({
        charge: { ...charge, status: deriveChargeStatus(charge) },
        // Each keeps its own place: spread anew by number, the one just paid would be due again.
        installments: balance.installments
          .map((installment) => payOff(installment, payments, now))
          .filter((installment) => !records.installments.includes(installment)),
        payments: [createOpeningPayment(records, now), ...payments],
      });
      return payments;
    });
  }

  private async recordRun(
    settled: readonly Payment[],
    result: AutoSettlementResult,
    now: string,
  ): Promise<void> {
    const { evaluatedEncounters, paymentsCreated, installmentsSettled, chargesUpdated } = result;
    // Installment ids are recovered by cutting the prefix off the payment ids, which works only
    // while `automaticPaymentId` puts it in front: `payment_auto_i7` gives `i7`.
    await this.deps.trail.recordRun({
      entityId: 'system-auto-settlement',
      eventType: 'financeiro.autosettle.batch_processed',
      login: 'system-auto-settlement',
      occurredAt: now,
      payload: {
        date: localDateOf(now),
        chargeIds: [...new Set(settled.map(({ chargeId }) => chargeId))],
        installmentIds: settled.map(({ id }) => id.slice(AUTOMATIC_PAYMENT.length)),
        paymentIds: settled.map(({ id }) => id),
        totalAmount: result.totalAmountSettled,
      },
      counts: { paymentsCreated, installmentsSettled, chargesUpdated },
      before: { evaluatedEncounters },
      after: { evaluatedEncounters, paymentsCreated, installmentsSettled, chargesUpdated },
    });
  }
}

function takesSettlements(charge: Charge): boolean {
  return isChargeOpen(charge) && isInForce(charge);
}

function isDue({ dueAt }: Pick<Installment, 'dueAt'>, now: string): boolean {
  // Compares calendar days as text, so an installment is due from the start of its day: one of
  // 2026-03-10 is paid by a run on the 10th, local time, whatever hour its due date holds.
  return dueAt.slice(0, 10) <= localDateOf(now);
}

function methodOf({ financialSnapshot }: Encounter): PaymentMethod {
  // A missing snapshot or a method outside the known list becomes `other`, so that an odd value in
  // a bill does not stop the settlement.
  const method = financialSnapshot?.paymentMethod.trim();
  return isOneOf(MONEY_PAYMENT_METHODS, method) ? method : 'other';
}

/**
 * Part of the ids of stored payments. After a change, `settle` would no longer recognise its
 * earlier payments by their ids.
 */
const AUTOMATIC_PAYMENT = 'payment_auto_';

/** The same on every device, so that one installment is never settled twice. */
function automaticPaymentId(installment: Installment): string {
  return AUTOMATIC_PAYMENT + installment.id;
}

/**
 * The money counts as received on the due date, not on the day of the run: a run on 12 March books
 * a bill of 10 March under the 10th, and `createdAt` keeps the time of the run.
 */
function createAutomaticPayment(installment: Installment, method: PaymentMethod, now: string): Payment {
  const { chargeId, dueAt, installmentNumber, totalInstallments } = installment;
  return {
    id: automaticPaymentId(installment),
    schemaVersion: PAYMENT_SCHEMA_VERSION,
    chargeId,
    amount: openPartOf(installment),
    method,
    receivedAt: dueAt || now,
    notes: `Baixa automática no vencimento (parcela ${installmentNumber}/${totalInstallments}).`,
    actorId: 'system',
    actorLogin: 'system-auto-settlement',
    entryType: 'payment',
    createdAt: now,
    updatedAt: now,
  };
}

/**
 * The payment covers the whole open part, so the status can be set to paid without working out a
 * balance.
 */
function payOff(installment: Installment, payments: readonly Payment[], now: string): Installment {
  const payment = payments.find(({ id }) => id === automaticPaymentId(installment));
  if (!payment) return installment;
  return {
    ...installment,
    paidAmount: roundMoney(installment.paidAmount + payment.amount),
    status: 'paid',
    paidAt: payment.receivedAt,
    updatedAt: now,
  };
}
