import type { Charge, EncounterFinancialSnapshot, PlannedInstallment } from '@/finance/model/charge.ts';
import { balanceOfCharge, type ChargeRecords } from '@/finance/model/charge-balance.ts';
import { withdrawClientCredits } from '@/finance/model/client-credit-rules.ts';
import { nameCorrectionCredit, passCredits } from '@/finance/model/excess-credits.ts';
import {
  countPaidBefore,
  countTowards,
  coveredBefore,
  type PaidBefore,
  totalOwed,
} from '@/finance/model/paid-before.ts';
import { deriveChargeStatus } from '@/finance/model/receivable-rules.ts';
import {
  type ClientCredit,
  createClientCredit,
  type Installment,
  type Payment,
} from '@/finance/model/receivables.ts';
import { NO_CANCELLATION } from '@/finance/model/supersession.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';
import {
  type BilledTerms,
  type BillingAmounts,
  buildSnapshot,
  describeAmounts,
  finalizeIdempotencyKey,
} from './finalize-financials.ts';
import {
  billingTypeOf,
  buildInstallment,
  buildInstallmentPayment,
  settleInstallment,
  settlementTimeOf,
  sumPlanned,
} from './planned-installments.ts';

export interface RefinalizationInput extends BilledTerms, BillingAmounts {
  /** The charge that is kept, whatever became of it. */
  kept: ChargeRecords;
  notes: string;
  actor: { id: string; login?: string | undefined };
}

export interface Refinalization {
  charge: Charge;
  /** Those that changed and the new ones. */
  installments: Installment[];
  payments: Payment[];
  /** For what exceeds the new bill. */
  credit: ClientCredit | null;
  credits: readonly ClientCredit[];
  financialSnapshot: EncounterFinancialSnapshot;
  /** Received before, less what had become credit. */
  previouslyPaid: number;
  /** Still asked for by the new installments. */
  remainingAmount: number;
  preservedInstallmentCount: number;
  recreatedInstallmentCount: number;
}

/** Bills a corrected visit on the charge that already holds money: only the difference is asked for. */
export function buildRefinalization(input: RefinalizationInput): Refinalization {
  const { encounter, installments: planned, now } = input;
  const { installments: stored } = input.kept;
  // It bills the whole visit from now on, whoever shared it before.
  const { ownerSplitGroupId: _shared, ...charge } = input.kept.charge;
  const { paidAmount } = balanceOfCharge(input.kept, now);
  const billed = sumPlanned(planned);
  const paidBefore = readPaidBefore(input.kept);
  const before = countTowards(billed, paidBefore);
  const fromCredit = sumMoney([paidBefore.unusedCredit, -before.unusedCredit]);
  const newTotal = totalOwed(billed, before);
  const credit = buildOverpaymentCredit(input, paidAmount, newTotal);

  const preserved = preserveInstallments(stored, Math.min(before.alreadyPaid, newTotal));
  const added = buildRefinalizationInstallments(input, coveredBefore(billed, before));
  const total = preserved.length + added.length;
  const { clientId, clientName } = encounter;
  const numbered = [...preserved, ...added.map((line) => line.installment)].map((installment, index) => ({
    ...installment,
    clientId,
    clientName,
    installmentNumber: index + 1,
    totalInstallments: total,
  }));
  const payments = numbered.slice(preserved.length).flatMap((installment, index) => {
    const method = added[index]?.method ?? input.paymentMethod;
    if (installment.status !== 'paid') return [];
    const receipt = { method, receiver: input.actor, now };
    return [buildInstallmentPayment(installment, installment.paidAmount, RECEIPT_NOTE, receipt)];
  });
  const preservedIds = new Set(preserved.map(({ id }) => id));
  const cancelled = stored
    .filter(({ id, status }) => !preservedIds.has(id) && status !== 'cancelled')
    .map((installment): Installment => ({ ...installment, status: 'cancelled' }));

  const amounts = {
    totalAmount: newTotal,
    paidAmount: sumMoney([
      ...[paidAmount, fromCredit, -(credit?.amount ?? 0)],
      ...payments.map(({ amount }) => amount),
    ]),
  };
  const rebilled: Charge = {
    ...charge,
    encounterId: encounter.id,
    batchCloseId: null,
    clientId,
    clientName,
    idempotencyKey: charge.idempotencyKey || finalizeIdempotencyKey(encounter.id, charge.id),
    source: 'encounter_finalize',
    discountReason: null,
    ...describeAmounts(input),
    ...amounts,
    status: deriveChargeStatus({ status: 'pending', ...amounts }),
    ...NO_CANCELLATION,
    installmentCount: total,
    billingType: billingTypeOf(total),
    dueAt: (numbered[preserved.length] ?? numbered[0] ?? planned[0])?.dueAt ?? charge.dueAt,
    notes: input.notes || charge.notes,
  };
  return {
    charge: rebilled,
    installments: [...cancelled, ...numbered],
    payments,
    credit,
    credits: [...(credit ? [credit] : []), ...changeCredits(input, credit ? 0 : fromCredit)],
    // The plan isn't what the client is asked for: part of it was paid before. What a payment let off is still billed.
    financialSnapshot: { ...buildSnapshot(input, rebilled), totalAmount: billed, parcels: [] },
    previouslyPaid: paidAmount,
    remainingAmount: sumMoney(added.map(({ installment }) => installment.totalDue)),
    preservedInstallmentCount: preserved.length,
    recreatedInstallmentCount: added.length,
  };
}

/** What the bill takes back of them, and what goes to another client. */
function changeCredits({ kept, encounter, now }: RefinalizationInput, takenBack: number): ClientCredit[] {
  const passed = passCredits(kept, encounter);
  const withdrawn = new Map(withdrawClientCredits(passed, takenBack, now).map((each) => [each.id, each]));
  return passed
    .map((credit) => withdrawn.get(credit.id) ?? credit)
    .filter((credit) => !kept.credits.includes(credit));
}

/** What a charge that is billed again holds already: the next bill asks for the rest. */
export function readPaidBefore(kept: ChargeRecords): PaidBefore {
  const before = countPaidBefore([kept]);
  const heldByInstallments = listHolding(kept.installments).map(({ paidAmount }) => paidAmount);
  return { ...before, alreadyPaid: Math.max(before.alreadyPaid, sumMoney(heldByInstallments)) };
}

function listHolding(installments: readonly Installment[]): Installment[] {
  return installments
    .filter(({ status }) => isOneOf(['paid', 'partial'], status))
    .sort((a, b) => a.installmentNumber - b.installmentNumber);
}

const RECEIPT_NOTE = 'Recebimento em dinheiro registrado na refinalização do atendimento.';

/** They ask for what they hold. Where a correction made the bill smaller, the last ones give way. */
function preserveInstallments(installments: readonly Installment[], atMost: number): Installment[] {
  let left = toCents(atMost);
  return listHolding(installments).flatMap((installment) => {
    const cents = Math.min(toCents(installment.paidAmount), left);
    left -= cents;
    const held = fromCents(cents);
    // The next correction finds here what a payment let off, or took on top.
    const feeCents = Math.min(toCents(installment.feeAmount), cents);
    const amounts = {
      amount: fromCents(cents - feeCents + toCents(installment.discountAmount)),
      feeAmount: fromCents(feeCents),
      totalDue: held,
      paidAmount: held,
    };
    return cents > 0 ? [{ ...installment, ...amounts, status: 'paid' as const }] : [];
  });
}

/** What of the plan is still to be paid: the money that is there covers the first installments. */
export function listUnpaid(
  installments: readonly PlannedInstallment[],
  covered: number,
): PlannedInstallment[] {
  let spread = toCents(covered);
  return installments.flatMap((planned) => {
    const [amount, fee] = [toCents(planned.amount), toCents(planned.feeAmount)];
    const taken = Math.min(amount + fee, spread);
    spread -= taken;
    const left = amount + fee - taken;
    if (left <= 0) return [];
    const amountLeft = Math.max(0, amount - taken);
    return [{ ...planned, amount: fromCents(amountLeft), feeAmount: fromCents(left - amountLeft) }];
  });
}

export function buildRefinalizationInstallments(
  input: Omit<BilledTerms, 'settlementMode'> & Pick<RefinalizationInput, 'kept'>,
  covered: number,
) {
  const { kept, encounter, installments, paymentMethod, now } = input;
  const { clientId, clientName } = encounter;
  return listUnpaid(installments, covered).map((rest, index) => {
    const place = { number: kept.installments.length + index + 1, total: 1 };
    const open = buildInstallment({ id: kept.charge.id, clientId, clientName }, rest, place, now);
    const installment = settleInstallment(
      // Two people who close one corrected visit note the same money. Of their own corrections each counts.
      { ...open, id: `${open.id}_${toCents(open.totalDue)}` },
      settlementTimeOf(rest, input),
    );
    return { installment, method: rest.paymentMethod ?? paymentMethod };
  });
}

export function buildOverpaymentCredit(
  { encounter, kept, now }: Pick<RefinalizationInput, 'encounter' | 'kept' | 'now'>,
  paidAmount: number,
  newTotal: number,
): ClientCredit | null {
  const excess = toCents(paidAmount) - toCents(newTotal);
  if (excess <= 0) return null;
  return createClientCredit({
    id: nameCorrectionCredit([kept]),
    clientId: encounter.clientId,
    clientName: encounter.clientName,
    originChargeId: kept.charge.id,
    originEncounterId: encounter.id,
    amount: fromCents(excess),
    reason: `Crédito gerado por regravação do atendimento #${encounter.encounterNumber}: valor recalculado (${newTotal}) menor que valor pago (${paidAmount}).`,
    now,
  });
}
