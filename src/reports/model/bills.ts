import { positiveOrZero } from '@/catalog/model/quantity.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { readReopenedFinancialContext } from '@/encounters/domain/model/reopened-financials.ts';
import type { Charge } from '@/finance/model/charge.ts';
import { sumCreditsFromCharge } from '@/finance/model/client-credit-rules.ts';
import { readSettlementTerms } from '@/finance/model/paid-before.ts';
import type { ClientCredit, Payment } from '@/finance/model/receivables.ts';
import { receivedAmountOf, signedAmountOf } from '@/finance/model/received-amounts.ts';
import { isInForce, keepsPayments } from '@/finance/model/supersession.ts';
import { groupBy } from '@/lib/group-by.ts';
import { roundCents, sumAmounts } from './amounts.ts';
import { competenceDateOf } from './competence.ts';
import { dayKeyOf, isWithin } from './day-keys.ts';
import type { ReportPeriod, ReportRecords } from './report.ts';

/** What a visit or a batch is charged: one charge, or those that share it among an animal's owners. */
export interface Bill {
  key: string;
  isBatch: boolean;
  /**
   * With the shares that were cancelled. By cash without what its payments let off or took on top: what is paid counts as a
   * part of this, and a later payment would change the months of earlier ones.
   */
  total: number;
  /** Shares that nobody is asked for any more. */
  cancelledAmount: number;
  /** Less all discounts, and without the interest that a payment brought: no service earned that. */
  billed: number;
  discount: number;
  /** By what the net amount exceeds the total: a discount given at settlement, or a net that is out of date. */
  netAboveTotal: number;
  openAmount: number;
  /** Money that came in during the period, less what was given back. */
  received: number;
  before: SettledPart;
  byEnd: SettledPart;
}

/** How far a bill was settled by a day, from 0 to 1 of its total. */
export interface SettledPart {
  /** Also with a client's credit. */
  paid: number;
  /** With what the payments let off. */
  settled: number;
}

export type BillFinder = (encounter: Encounter) => Bill | undefined;

export function findBills(
  { charges, payments, clientCredits = [] }: Pick<ReportRecords, 'charges' | 'payments' | 'clientCredits'>,
  period: ReportPeriod,
): BillFinder {
  const active = charges.filter(isInForce);
  const cancelledShares = groupBy(
    charges.filter((charge) => charge.ownerSplitGroupId && !isInForce(charge)),
    billKeyOf,
  );
  const paymentsOf = groupBy(payments, ({ chargeId }) => chargeId);
  const creditsOf = groupBy(clientCredits, ({ originChargeId }) => originChargeId);
  const bills = new Map<string, Bill>();
  for (const [key, shares] of groupBy(active, billKeyOf)) {
    const bill = sumShares(
      key,
      shares.map((charge) =>
        readShare(charge, paymentsOf.get(charge.id) ?? [], creditsOf.get(charge.id) ?? [], period),
      ),
      (cancelledShares.get(key) ?? []).map((charge) => readShare(charge, [], [], period)),
    );
    for (const { id } of shares) bills.set(id, bill);
  }
  const byEncounter = new Map(active.map(({ id, encounterId }) => [encounterId, id]));
  const billOf = (chargeId: string | null | undefined) => bills.get(chargeId ?? '');
  return (encounter) =>
    billOf(encounter.financialSnapshot?.chargeId) ??
    billOf(byEncounter.get(encounter.id)) ??
    // While a visit is being corrected, the bill of its batch stands.
    billOf(readReopenedFinancialContext(encounter)?.previousChargeId);
}

/**
 * Money that came in for charges out of use: their visits are being corrected. By competence it belongs to the days of
 * those visits.
 */
export function sumReceivedAside({ charges, payments, encounters, period }: ReportRecords): number {
  const visits = new Map(encounters.map((encounter) => [encounter.id, encounter]));
  const isOfPeriod = ({ encounterId }: Charge) => {
    const visit = visits.get(encounterId ?? '');
    return visit && visit.status !== 'cancelled' && isWithin(dayKeyOf(competenceDateOf(visit)), period);
  };
  const counted = charges
    .filter((charge) => !isInForce(charge) && keepsPayments(charge))
    .filter((charge) => period.basis === 'cash' || isOfPeriod(charge));
  const paymentsOf = groupBy(payments, ({ chargeId }) => chargeId);
  const received = counted.map(({ id }) =>
    sumAmounts(
      (paymentsOf.get(id) ?? [])
        .filter(({ receivedAt }) => isWithin(dayKeyOf(receivedAt), period))
        .map(receivedAmountOf),
    ),
  );
  return sumAmounts(received);
}

function billKeyOf({ id, ownerSplitGroupId }: Charge): string {
  return ownerSplitGroupId ? `split:${ownerSplitGroupId}` : `charge:${id}`;
}

type Share = Omit<Bill, 'key' | 'cancelledAmount'> & { gross: number; net: number };

function readShare(
  charge: Charge,
  payments: readonly Payment[],
  credits: readonly ClientCredit[],
  period: ReportPeriod,
): Share {
  const amountOf = (value: number | undefined) => roundCents(positiveOrZero(value));
  const [charged, net] = [amountOf(charge.totalAmount), amountOf(charge.netAmount)];
  const gross = amountOf(charge.grossAmount);
  // One that was let off whole asks for nothing; others without a total have it elsewhere.
  const asked = charge.paymentDifferences ? charged : charged || net || gross;
  const { settlementDiscount, settlementInterest } = readSettlementTerms({ charge, installments: [] });
  const total = period.basis === 'cash' ? roundCents(asked + settlementDiscount - settlementInterest) : asked;
  const dated = payments.map((payment) => ({ payment, day: dayKeyOf(payment.receivedAt) }));
  // What became the client's credit pays another charge, also where this one has come to ask for as much again.
  const readUntil = (isCounted: (day: string) => boolean): SettledPart => {
    const counted = dated.filter(({ day }) => day !== '' && isCounted(day)).map(({ payment }) => payment);
    const granted = credits.filter(({ createdAt }) => isCounted(dayKeyOf(createdAt)));
    const differences = counted.map(({ id }) => charge.paymentDifferences?.[id] ?? 0);
    const interest = sumAmounts(differences.map((difference) => Math.max(0, difference)));
    const left =
      sumAmounts(counted.map(signedAmountOf)) - interest - sumCreditsFromCharge(granted, charge.id);
    const letOff = Math.min(total, interest - sumAmounts(differences));
    const paid = Math.min(total - letOff, Math.max(0, left));
    return { paid, settled: paid + letOff };
  };
  const received = dated.filter(({ day }) => isWithin(day, period));
  return {
    isBatch: Boolean(charge.batchCloseId),
    total,
    billed: Math.min(total, net || total),
    gross,
    net: net || total,
    discount: amountOf(charge.discountAmount),
    netAboveTotal: Math.max(0, roundCents(net - total)),
    openAmount: Math.max(0, roundCents(asked - roundCents(charge.paidAmount))),
    received: sumAmounts(received.map(({ payment }) => receivedAmountOf(payment))),
    before: readUntil((day) => day < period.startDate),
    byEnd: readUntil((day) => day <= period.endDate),
  };
}

function sumShares(key: string, live: readonly Share[], cancelled: readonly Share[]): Bill {
  const shares = [...live, ...cancelled];
  const sumOf = (
    field: Exclude<keyof Share, 'isBatch' | 'before' | 'byEnd'>,
    of: readonly Share[] = shares,
  ) => sumAmounts(of.map((share) => share[field]));
  const total = sumOf('total');
  const partOf = (amounts: readonly number[]) => (total > 0 ? sumAmounts(amounts) / total : 0);
  const partBy = (day: 'before' | 'byEnd'): SettledPart => ({
    paid: partOf(shares.map((share) => share[day].paid)),
    settled: partOf(shares.map((share) => share[day].settled)),
  });
  return {
    key,
    isBatch: shares.some(({ isBatch }) => isBatch),
    total,
    cancelledAmount: sumOf('total', cancelled),
    billed: sumOf('billed'),
    // Of all shares together: each rounds its own, and a cent between them is no discount.
    discount: sumOf('discount') || Math.max(0, roundCents(sumOf('gross') - sumOf('net'))),
    netAboveTotal: sumOf('netAboveTotal'),
    openAmount: sumOf('openAmount', live),
    received: sumOf('received'),
    before: partBy('before'),
    byEnd: partBy('byEnd'),
  };
}
