import { fromCents, roundMoney, sumCents, toCents } from '@/lib/money.ts';
import type { Charge } from './charge.ts';
import { openPartOf } from './charge-balance.ts';
import { isInstallmentPayable } from './receivable-rules.ts';
import type { Installment } from './receivables.ts';

export interface ChangedInstallments {
  installments: Installment[];
  /** In the order in which they were changed. */
  changedIds: string[];
}

/**
 * Takes a discount off what the installments still ask for, from the last one backwards. Where the payment that it comes with
 * leaves an installment just so much short, it is that one's: rounded off, it would be overdue the next day.
 */
export function grantDiscount(
  installments: readonly Installment[],
  discountAmount: number,
  paidWith = 0,
): ChangedInstallments {
  let leftCents = toCents(discountAmount);
  const changedIds: string[] = [];
  const short = findShortBy(discountAmount, installments, paidWith);
  const discounted = installments.toReversed().map((installment) => {
    if (short && installment !== short) return installment;
    const takenCents = Math.min(toCents(openPartOf(installment)), leftCents);
    if (takenCents === 0) return installment;
    leftCents -= takenCents;
    changedIds.push(installment.id);
    return {
      ...installment,
      discountAmount: roundMoney((installment.discountAmount ?? 0) + fromCents(takenCents)),
      totalDue: roundMoney(installment.totalDue - fromCents(takenCents)),
    };
  });
  return { installments: discounted.toReversed(), changedIds };
}

function findShortBy(
  discountAmount: number,
  installments: readonly Installment[],
  paidWith: number,
): Installment | undefined {
  let leftCents = toCents(paidWith) + toCents(discountAmount);
  const last = installments.find((installment) => {
    leftCents -= toCents(openPartOf(installment));
    return leftCents <= 0;
  });
  return last && leftCents === 0 && openPartOf(last) > discountAmount ? last : undefined;
}

/**
 * Takes the interest of a payment off again, once that was given back: nobody else owes it. What it let off stays let off.
 * Only a total that its payments explain can tell: a corrected bill may have dropped the interest by now.
 */
export function dropInterest(
  { charge, installments }: { charge: Charge; installments: readonly Installment[] },
  paymentId: string,
): { charge: Charge; installments: Installment[] } {
  const { paymentDifferences = {}, netAmount = charge.totalAmount, totalAmount } = charge;
  const interest = Math.max(0, paymentDifferences[paymentId] ?? 0);
  const isExplained =
    toCents(totalAmount) - toCents(netAmount) === sumCents(Object.values(paymentDifferences));
  if (interest === 0 || !isExplained) return { charge, installments: [...installments] };
  let leftCents = toCents(interest);
  const lowered = installments.toReversed().map((installment) => {
    const takenCents = isInstallmentPayable(installment)
      ? Math.min(toCents(installment.feeAmount), leftCents)
      : 0;
    leftCents -= takenCents;
    const totalDue = fromCents(toCents(installment.totalDue) - takenCents);
    return {
      ...installment,
      feeAmount: fromCents(toCents(installment.feeAmount) - takenCents),
      totalDue,
      paidAmount: Math.min(installment.paidAmount, totalDue),
    };
  });
  return {
    charge: {
      ...charge,
      totalAmount: fromCents(toCents(totalAmount) - toCents(interest)),
      paymentDifferences: { ...paymentDifferences, [paymentId]: 0 },
    },
    installments: lowered.toReversed(),
  };
}

/** The last installment bears the interest. */
export function chargeInterest(
  installments: readonly Installment[],
  interestAmount: number,
): ChangedInstallments {
  const last = installments.at(-1);
  if (!last || interestAmount <= 0) return { installments: [...installments], changedIds: [] };
  const charged = {
    ...last,
    feeAmount: roundMoney(last.feeAmount + interestAmount),
    totalDue: roundMoney(last.totalDue + interestAmount),
  };
  return { installments: [...installments.slice(0, -1), charged], changedIds: [last.id] };
}
