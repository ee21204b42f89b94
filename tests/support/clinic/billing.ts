/*
 * Turns a visit's total into charges, installments and payments, and returns the financial summary
 * that belongs to the visit. Each payer's part goes through `collect`, which plans the
 * installments, pays those that are due and appends everything to the clinic's shared rows. The
 * summary is then added up from the charges that come back. Sums are made in whole cents and
 * turned back at the end.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import {
  type Charge,
  createEncounterFinancialSnapshot,
  type EncounterFinancialSnapshot,
} from '@/finance/model/charge.ts';
import { distributePaidAmountOverInstallments } from '@/finance/model/receivable-rules.ts';
import type { Installment } from '@/finance/model/receivables.ts';
import { toLocalDateString } from '@/lib/dates.ts';
import { fromCents, sumCents, toCents } from '@/lib/money.ts';
import type { OwnerShare } from '@/patients/model/animal.ts';
import { aCharge, anInstallment, aPayment } from '../records.ts';
import type { SeededRandom } from './random.ts';
import type { ClinicAtWork } from './rows.ts';

const DAY = 86_400_000;

/**
 * The shares add up to 100, so each reads as a percentage.
 */
const PAYMENT_METHODS = [
  { share: 60, method: 'pix' },
  { share: 20, method: 'credit_card' },
  { share: 12, method: 'bank_transfer' },
  { share: 8, method: 'cash' },
] as const;

/** Charges every payer and collects what has fallen due, except from the few who never pay. */
export function billEncounter(
  clinic: ClinicAtWork,
  encounter: Encounter,
  total: number,
  payers: readonly OwnerShare[],
): EncounterFinancialSnapshot {
  // Only a visit with several payers gets a group id; the charges and the summary then carry the
  // same one.
  const split = payers.length > 1 ? { ownerSplitGroupId: clinic.random.id('split') } : {};
  const charges = payers.map(({ clientId, clientName, percent }) => {
    // A payer with 40 percent of 250.50 owes 25,050 × 40 / 100 = 10,020 cents, which is 100.20.
    const amount = fromCents(Math.round((toCents(total) * percent) / 100));
    const time = { createdAt: encounter.openedAt, updatedAt: encounter.openedAt };
    return collect(clinic, amount, { encounterId: encounter.id, clientId, clientName, ...split, ...time });
  });
  const paidAmount = fromCents(sumCents(charges.map((charge) => charge.paidAmount)));
  return {
    ...createEncounterFinancialSnapshot(encounter.clientId, encounter.clientName, 'encounter_finalize'),
    ...split,
    chargeId: charges[0]?.id ?? null,
    totalAmount: total,
    amountReceivedNow: paidAmount,
    openAmount: fromCents(toCents(total) - toCents(paidAmount)),
    createdAt: encounter.openedAt,
  };
}

type Debt = Pick<Charge, 'encounterId' | 'clientId' | 'clientName' | 'createdAt' | 'updatedAt'>;

function collect({ random, today, rows }: ClinicAtWork, total: number, debt: Debt): Charge {
  const chargeId = random.id('charge');
  // The visit's id stays with the charge; installments take over only the payer and the times.
  const { encounterId, ...payer } = debt;
  const installments = planInstallments(random, total, debt.createdAt).map((planned) =>
    anInstallment({ ...payer, ...planned, id: random.id('inst'), chargeId }),
  );
  // A failed chance leaves the whole charge unpaid. Otherwise an installment that falls due today
  // counts as due, and later ones stay open.
  const due = random.chance(0.97)
    ? installments.filter(({ dueAt }) => dueAt <= toLocalDateString(today))
    : [];
  const payments = due.map(({ amount, dueAt }) =>
    aPayment({
      id: random.id('payment'),
      chargeId,
      amount,
      method: random.pickByShare(PAYMENT_METHODS).method,
      receivedAt: `${dueAt}T15:00:00.000Z`,
      createdAt: debt.createdAt,
      updatedAt: debt.updatedAt,
    }),
  );
  const charge = aCharge({
    ...debt,
    id: chargeId,
    total,
    paidAmount: fromCents(sumCents(payments.map(({ amount }) => amount))),
    billingType: installments.length > 1 ? 'installment' : 'single',
    installmentCount: installments.length,
    dueAt: installments[0]?.dueAt ?? null,
  });
  // Installments are planned in order of their dates, so the last payment is the latest. Without
  // payments there is no date to pass on.
  const paidAt = payments.at(-1)?.receivedAt ?? '';
  rows.charges.push(charge);
  rows.payments.push(...payments);
  rows.installments.push(
    ...distributePaidAmountOverInstallments(installments, charge.paidAmount, paidAt, today.toISOString()),
  );
  return charge;
}

function planInstallments(random: SeededRandom, total: number, from: string): Partial<Installment>[] {
  const count = random.chance(0.85) ? 1 : random.between(2, 6);
  // Zero stands there twice to make payment on the day likelier. Further installments follow 30
  // days apart: after 7, 37 and 67 days, for instance.
  const firstAfterDays = random.pick([0, 0, 7, 30]);
  const share = Math.floor(toCents(total) / count);
  return Array.from({ length: count }, (_, index) => {
    // The last installment takes what rounding down left over: 100.00 in three parts gives 33.33,
    // 33.33 and 33.34, so the parts add up to the total.
    const amount = fromCents(index < count - 1 ? share : toCents(total) - share * (count - 1));
    return {
      installmentNumber: index + 1,
      totalInstallments: count,
      amount,
      totalDue: amount,
      dueAt: toLocalDateString(new Date(Date.parse(from) + (firstAfterDays + 30 * index) * DAY)),
    };
  });
}
