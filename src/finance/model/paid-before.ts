import { fromCents, sumCents, sumMoney, toCents } from '@/lib/money.ts';
import type { Charge } from './charge.ts';
import { balanceOfCharge, type ChargeRecords } from './charge-balance.ts';
import { chargeInterest, grantDiscount } from './charge-settlement.ts';
import { sumUnusedFromCharge } from './client-credit-rules.ts';
import type { Installment } from './receivables.ts';

/** By what the payments of a bill changed it. */
export interface SettlementTerms {
  /** Let off: nobody asks for it again. */
  settlementDiscount: number;
  /** Taken on top of the bill: it stays the clinic's. */
  settlementInterest: number;
}

/** What a bill that is made anew has from the time before it was corrected. */
export interface PaidBefore extends SettlementTerms {
  /** Money that didn't become the client's credit. */
  alreadyPaid: number;
  /** What did, and still is. */
  unusedCredit: number;
}

export const NOTHING_PAID: PaidBefore = {
  alreadyPaid: 0,
  unusedCredit: 0,
  settlementDiscount: 0,
  settlementInterest: 0,
};

export function countPaidBefore(earlier: readonly ChargeRecords[]): PaidBefore {
  const counted = earlier.map(readPaidBefore);
  const sumOf = (field: keyof PaidBefore) => sumMoney(counted.map((each) => each[field]));
  return {
    alreadyPaid: sumOf('alreadyPaid'),
    unusedCredit: sumOf('unusedCredit'),
    settlementDiscount: sumOf('settlementDiscount'),
    settlementInterest: sumOf('settlementInterest'),
  };
}

function readPaidBefore(records: ChargeRecords): PaidBefore {
  const { paidAmount } = balanceOfCharge(records);
  const { settlementDiscount, settlementInterest } = readSettlementTerms(records);
  return {
    alreadyPaid: paidAmount,
    unusedCredit: sumUnusedFromCharge(records.credits, records.charge.id),
    settlementDiscount,
    // Once a payment with interest was given back, no other bill asks for that interest.
    settlementInterest: fromCents(Math.min(toCents(settlementInterest), toCents(paidAmount))),
  };
}

/**
 * By what the charge asks for another amount than was billed. The total alone can't tell: charges that earlier versions
 * billed anew hold the net amount of before.
 */
export function readSettlementTerms({
  charge,
  installments,
}: Pick<ChargeRecords, 'charge' | 'installments'>): SettlementTerms {
  const { letOff, added } = sumSettled(charge, installments);
  const { totalAmount, netAmount } = charge;
  const settled = added - letOff;
  const difference = netAmount === undefined ? settled : toCents(totalAmount) - toCents(netAmount);
  // Both, where one payment let off and another took on top: the next bill may drop the interest alone.
  if (difference === settled)
    return { settlementDiscount: fromCents(letOff), settlementInterest: fromCents(added) };
  return {
    settlementDiscount: fromCents(Math.max(0, Math.min(-difference, -settled))),
    settlementInterest: fromCents(Math.max(0, Math.min(difference, settled))),
  };
}

/**
 * What a charge bills without what its payments changed. Bills of early versions have the total alone, or the net amount of
 * before a correction: after one more payment with a discount nobody could tell.
 */
export function readBilledAmount(records: Pick<ChargeRecords, 'charge' | 'installments'>): number {
  const { settlementDiscount, settlementInterest } = readSettlementTerms(records);
  return sumMoney([records.charge.totalAmount, settlementDiscount, -settlementInterest]);
}

/** In cents, what payments let off and took on top. */
export function sumSettled(
  { paymentDifferences = {}, netAmount, totalAmount }: Charge,
  installments: readonly Installment[],
): { letOff: number; added: number } {
  const differences = Object.values(paymentDifferences).map(toCents);
  const sumOf = (cents: readonly number[]) => cents.reduce((sum, each) => sum + Math.max(0, each), 0);
  const letOff = sumOf(differences.map((each) => -each));
  const added = sumOf(differences);
  const isExplained = added - letOff === toCents(totalAmount) - toCents(netAmount);
  if (differences.length > 0 && isExplained) return { letOff, added };
  // Earlier programs noted it on the installments alone, where interest stays that was given back since.
  return {
    letOff: Math.max(letOff, sumCents(installments.map(({ discountAmount }) => discountAmount))),
    added: Math.max(added, sumCents(installments.map(({ feeAmount }) => feeAmount))),
  };
}

/**
 * What of it pays a bill over `netAmount`. Credit that came of the same visits goes before new money: the client has paid.
 * Where the earlier money isn't to pay the next bill, it becomes the client's credit, with its interest.
 */
export function countTowards(netAmount: number, before: PaidBefore, isReused = true): PaidBefore {
  if (!isReused) return { ...before, alreadyPaid: 0, settlementInterest: 0 };
  const { alreadyPaid, unusedCredit } = before;
  const lackingCents = Math.max(0, toCents(totalOwed(netAmount, before)) - toCents(alreadyPaid));
  const taken = fromCents(Math.min(lackingCents, toCents(unusedCredit)));
  return {
    ...before,
    alreadyPaid: sumMoney([alreadyPaid, taken]),
    unusedCredit: sumMoney([unusedCredit, -taken]),
  };
}

/** What the client is asked for in all, once a visit or a batch comes to `netAmount`. */
export function totalOwed(netAmount: number, before: PaidBefore): number {
  const net = toCents(netAmount);
  if (net <= 0) return 0;
  const afterDiscount = Math.max(0, net - toCents(before.settlementDiscount));
  return fromCents(afterDiscount + toCents(before.settlementInterest));
}

/** The part of `netAmount` that nobody has to pay any more; the next installments ask for the rest. */
export function coveredBefore(netAmount: number, before: PaidBefore): number {
  return fromCents(toCents(netAmount) - toCents(totalOwed(netAmount, before)) + toCents(before.alreadyPaid));
}

/** The first installments bear it: they are what the earlier payments pay. */
export function carryOver(installments: readonly Installment[], before: PaidBefore): Installment[] {
  const discounted = grantDiscount(installments.toReversed(), before.settlementDiscount);
  return chargeInterest(discounted.installments, before.settlementInterest).installments.toReversed();
}
