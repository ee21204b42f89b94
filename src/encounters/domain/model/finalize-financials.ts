/*
 * Builds the charge, installments, payments and encounter snapshot that billing a visit yields,
 * and hands them back without storing anything. The planned installments come first: each is
 * built, settled as its terms say, and gives a payment if it ends up paid. Those payments alone
 * make up the charge's paid amount, which helps decide its status and is then copied into the
 * snapshot. A single `now` stamps the whole group.
 */
import {
  CHARGE_SCHEMA_VERSION,
  type Charge,
  createEncounterFinancialSnapshot,
  type DiscountType,
  type EncounterFinancialSnapshot,
  type PlannedInstallment,
  type SettlementMode,
} from '@/finance/model/charge.ts';
import { deriveChargeStatus } from '@/finance/model/receivable-rules.ts';
import type { Installment, Payment } from '@/finance/model/receivables.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import { presentFields } from '@/lib/stored-values.ts';
import type { Encounter } from './encounter.ts';
import {
  type BillingTerms,
  billingTypeOf,
  buildInstallment,
  buildInstallmentPayment,
  type Payer,
  settleInstallment,
  settlementTimeOf,
  toSnapshotParcels,
} from './planned-installments.ts';

/** What an encounter is billed for: the same for one payer or several, the first time or once more. */
export interface BillingAmounts {
  grossAmount: number;
  /** In reais. */
  discountAmount: number;
  discountType?: DiscountType | undefined;
  discountReason?: string | undefined;
  /**
   * Taken as given, not worked out from gross less discount; it becomes the charge's total.
   */
  netAmount: number;
}

export interface FinalizeFinancialsInput extends BilledTerms, BillingAmounts {
  chargeId: string;
  /**
   * The charge names this client, while the snapshot names the encounter's own; the two may
   * differ.
   */
  payer: Payer;
  ownerSplitGroupId?: string | undefined;
  notes: string;
  actor: { id: string; login?: string | undefined };
}

/** A charge as it is born. */
export interface FinalizeFinancialGroup {
  charge: Charge;
  installments: Installment[];
  payments: Payment[];
  financialSnapshot: EncounterFinancialSnapshot;
}

/** Turns the bill of a visit, or one owner's share of it, into records. */
export function buildFinalizeFinancials(input: FinalizeFinancialsInput): FinalizeFinancialGroup {
  const { encounter, chargeId, payer, installments: planned, paymentMethod, netAmount, now } = input;
  const total = planned.length;
  const billed = planned.map((plan, index) => {
    // Numbers start at 1, so the first of three plans becomes number 1 of 3. `id` comes after the
    // spread so that the installment is tied to this charge.
    const open = buildInstallment({ ...payer, id: chargeId }, plan, { number: index + 1, total }, now);
    const installment = settleInstallment(open, settlementTimeOf(plan, input));
    const receipt = { method: plan.paymentMethod ?? paymentMethod, receiver: input.actor, now };
    // A payment covers the installment's whole `totalDue`; one that isn't paid gives an empty
    // list, which `flatMap` below drops.
    return {
      installment,
      payments:
        installment.status === 'paid'
          ? [buildInstallmentPayment(installment, installment.totalDue, RECEIPT_NOTE, receipt)]
          : [],
    };
  });
  const payments = billed.flatMap((line) => line.payments);
  // The same pair goes into the charge and into its status, so the two can't disagree. With a net
  // of 300 in three parts and one payment of 100, they are 300 and 100.
  const amounts = {
    totalAmount: netAmount,
    paidAmount: sumMoney(payments.map(({ amount }) => amount)),
  };
  const charge: Charge = {
    id: chargeId,
    schemaVersion: CHARGE_SCHEMA_VERSION,
    encounterId: encounter.id,
    batchCloseId: null,
    clientId: payer.clientId,
    clientName: payer.clientName,
    ...presentFields({ ownerSplitGroupId: input.ownerSplitGroupId }),
    idempotencyKey: finalizeIdempotencyKey(encounter.id, chargeId),
    source: 'encounter_finalize',
    billingType: billingTypeOf(planned.length),
    installmentCount: planned.length,
    ...describeAmounts(input),
    ...amounts,
    status: deriveChargeStatus({ status: 'pending', ...amounts }),
    dueAt: planned[0]?.dueAt ?? null,
    notes: input.notes,
    createdAt: now,
    updatedAt: now,
  };
  // The snapshot is built from the finished charge, so it repeats that id, total, paid amount and
  // billing type.
  return {
    charge,
    installments: billed.map(({ installment }) => installment),
    payments,
    financialSnapshot: buildSnapshot(input, charge),
  };
}

const RECEIPT_NOTE = 'Recebimento automático registrado na finalização do atendimento.';

/**
 * The same two ids give the same key, so a repeated attempt must reuse its `chargeId` to be
 * recognised by it.
 */
export function finalizeIdempotencyKey(encounterId: string, chargeId: string): string {
  return `finalize:${encounterId}:${chargeId}`;
}

/**
 * A reason is kept, trimmed, only beside a discount above 0; `discountType` is passed on whatever
 * the amount.
 */
export function describeAmounts(amounts: BillingAmounts) {
  const { grossAmount, discountAmount, discountType, discountReason, netAmount } = amounts;
  return {
    grossAmount,
    discountAmount,
    netAmount,
    ...presentFields({
      discountType,
      discountReason: discountAmount > 0 ? discountReason?.trim() : undefined,
    }),
  };
}

export interface BilledTerms extends BillingTerms {
  encounter: Encounter;
  installments: readonly PlannedInstallment[];
  settlementMode: SettlementMode;
  /** As agreed with the client: "28 dias". */
  paymentCondition?: string | undefined;
}

/** How the encounter remembers its bill: it names the encounter's client, whoever pays. */
export function buildSnapshot(
  terms: BilledTerms,
  charge: Pick<Charge, 'id' | 'totalAmount' | 'paidAmount' | 'billingType'>,
): EncounterFinancialSnapshot {
  const { encounter, installments, paymentMethod, paymentCondition = '', settlementMode, now } = terms;
  const { clientId, clientName } = encounter;
  // The received amounts are spread after the created snapshot and win wherever both set a field.
  // Without installments `firstDueAt` is an empty string, while the charge's `dueAt` is null.
  return {
    ...createEncounterFinancialSnapshot(clientId, clientName, 'encounter_finalize'),
    ...receivedSoFar(charge.totalAmount, charge.paidAmount),
    chargeId: charge.id,
    paymentMethod,
    paymentCondition: paymentCondition.trim(),
    billingType: charge.billingType,
    installmentsCount: installments.length,
    firstDueAt: installments[0]?.dueAt ?? '',
    settlementMode,
    parcels: toSnapshotParcels(installments, terms),
    createdAt: now,
  };
}

/**
 * Subtracts in whole cents to avoid fractions that decimals can't hold: 100 less 30.10 is 10000 -
 * 3010 = 6990, so 69.90 stays open. Receiving more than the total leaves 0 open, not a negative
 * amount.
 */
export function receivedSoFar(totalAmount: number, amountReceivedNow: number) {
  return {
    totalAmount,
    amountReceivedNow,
    openAmount: fromCents(Math.max(0, toCents(totalAmount) - toCents(amountReceivedNow))),
    receiveNow: amountReceivedNow > 0,
  };
}
