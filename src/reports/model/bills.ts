import { positiveOrZero } from '@/catalog/model/quantity.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { Charge } from '@/finance/model/charge.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { groupBy } from '@/lib/group-by.ts';
import { isReportedCharge, receivedAmountOf, roundCents, signedAmountOf, sumAmounts } from './amounts.ts';
import { type DayRange, dayKeyOf, isWithin } from './day-keys.ts';

/** What a visit or a batch is charged: one charge, or those that share it among an animal's owners. */
export interface Bill {
  key: string;
  isBatch: boolean;
  total: number;
  discount: number;
  /** By what the net amount exceeds the total: a discount given at settlement, or a net that is out of date. */
  netAboveTotal: number;
  openAmount: number;
  /** Money that came in during the period. It may be below 0. */
  received: number;
  /** The part of the total that was paid in the period, from 0 to 1, also with a client's credit. */
  paidShare: number;
}

export type BillFinder = (encounter: Encounter) => Bill | undefined;

export function findBills(
  charges: readonly Charge[],
  payments: readonly Payment[],
  period: DayRange,
): BillFinder {
  const active = charges.filter(isReportedCharge);
  const paymentsOf = groupBy(payments, ({ chargeId }) => chargeId);
  const bills = new Map<string, Bill>();
  for (const [key, shares] of groupBy(active, billKeyOf)) {
    const bill = sumShares(
      key,
      shares.map((charge) => readShare(charge, paymentsOf.get(charge.id) ?? [], period)),
    );
    for (const { id } of shares) bills.set(id, bill);
  }
  const byEncounter = new Map(active.map(({ id, encounterId }) => [encounterId, id]));
  return ({ id, financialSnapshot }) =>
    bills.get(financialSnapshot?.chargeId ?? '') ?? bills.get(byEncounter.get(id) ?? '');
}

function billKeyOf({ id, ownerSplitGroupId }: Charge): string {
  return ownerSplitGroupId ? `split:${ownerSplitGroupId}` : `charge:${id}`;
}

type Share = Omit<Bill, 'key' | 'paidShare'> & { gross: number; net: number; paidInPeriod: number };

function readShare(charge: Charge, payments: readonly Payment[], period: DayRange): Share {
  const amountOf = (value: number | undefined) => roundCents(positiveOrZero(value));
  const [total, net] = [amountOf(charge.totalAmount), amountOf(charge.netAmount)];
  const gross = amountOf(charge.grossAmount);
  const asked = total || net || gross;
  const dated = payments.map((payment) => ({ payment, day: dayKeyOf(payment.receivedAt) }));
  // Money above the total became the client's credit, and pays another charge.
  const paidUntil = (isCounted: (day: string) => boolean) => {
    const paid = dated.filter(({ day }) => day !== '' && isCounted(day));
    return Math.min(asked, Math.max(0, sumAmounts(paid.map(({ payment }) => signedAmountOf(payment)))));
  };
  const received = dated.filter(({ day }) => isWithin(day, period));
  return {
    isBatch: Boolean(charge.batchCloseId),
    total: asked,
    gross,
    net: net || asked,
    discount: amountOf(charge.discountAmount),
    netAboveTotal: Math.max(0, roundCents(net - asked)),
    openAmount: Math.max(0, roundCents(asked - roundCents(charge.paidAmount))),
    received: sumAmounts(received.map(({ payment }) => receivedAmountOf(payment))),
    paidInPeriod: Math.max(
      0,
      paidUntil((day) => day <= period.endDate) - paidUntil((day) => day < period.startDate),
    ),
  };
}

function sumShares(key: string, shares: readonly Share[]): Bill {
  const sumOf = (field: Exclude<keyof Share, 'isBatch'>) => sumAmounts(shares.map((share) => share[field]));
  const total = sumOf('total');
  return {
    key,
    isBatch: shares.some(({ isBatch }) => isBatch),
    total,
    // Of all shares together: each rounds its own, and a cent between them is no discount.
    discount: sumOf('discount') || Math.max(0, roundCents(sumOf('gross') - sumOf('net'))),
    netAboveTotal: sumOf('netAboveTotal'),
    openAmount: sumOf('openAmount'),
    received: sumOf('received'),
    paidShare: total > 0 ? Math.min(1, sumOf('paidInPeriod') / total) : 0,
  };
}
