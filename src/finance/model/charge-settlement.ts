import { fromCents, roundMoney, toCents } from '@/lib/money.ts';
import { openPartOf } from './charge-balance.ts';
import type { Installment } from './receivables.ts';

export interface ChangedInstallments {
  installments: Installment[];
  /** In the order in which they were changed. */
  changedIds: string[];
}

/** Takes a discount off what the installments still ask for, from the last one backwards. */
export function grantDiscount(
  installments: readonly Installment[],
  discountAmount: number,
): ChangedInstallments {
  let leftCents = toCents(discountAmount);
  const changedIds: string[] = [];
  const discounted = installments.toReversed().map((installment) => {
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
