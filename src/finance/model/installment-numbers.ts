import { groupBy } from '@/lib/group-by.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { ChargeRecords } from './charge-balance.ts';
import { isInstallmentPayable } from './receivable-rules.ts';
import type { Installment } from './receivables.ts';

/** Whether two installments of a charge claim the same place, as after two devices billed one visit. */
export function hasRepeatedNumbers(installments: readonly Installment[]): boolean {
  const payable = installments.filter(isInstallmentPayable);
  return new Set(payable.map(({ installmentNumber }) => installmentNumber)).size < payable.length;
}

/** Cancels all but one installment of each number and counts the rest from 1; those out of use stay as they are. */
export function dropRepeatedNumbers(
  { installments, payments }: Pick<ChargeRecords, 'installments' | 'payments'>,
  now: string,
): Installment[] {
  const compare = payments.length > 0 ? byBillThenMoney : byMoneyThenChange;
  const payable = installments.filter(isInstallmentPayable);
  const groups = [...groupBy(payable, ({ installmentNumber }) => String(installmentNumber)).values()];
  const kept = groups
    .flatMap((copies) => copies.toSorted(compare).slice(0, 1))
    .sort((a, b) => a.installmentNumber - b.installmentNumber);
  return installments.map((installment) => {
    const place = kept.indexOf(installment) + 1;
    if (!isInstallmentPayable(installment)) return installment;
    if (place === 0) return { ...installment, status: 'cancelled', updatedAt: now };
    const isInPlace =
      installment.installmentNumber === place && installment.totalInstallments === kept.length;
    if (isInPlace) return installment;
    return { ...installment, installmentNumber: place, totalInstallments: kept.length, updatedAt: now };
  });
}

function byMoneyThenChange(a: Installment, b: Installment): number {
  return b.paidAmount - a.paidAmount || compareCodeUnits(b.updatedAt, a.updatedAt);
}

/** Somebody paid while the bill was corrected elsewhere. The payments tell what is paid, on whichever installments. */
function byBillThenMoney(a: Installment, b: Installment): number {
  return compareCodeUnits(b.createdAt, a.createdAt) || byMoneyThenChange(a, b);
}
