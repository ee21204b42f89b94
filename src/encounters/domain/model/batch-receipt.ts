/*
 * Settles how a batch is paid before its installments are filled. Choices the caller leaves
 * undefined are derived from one another, from `autoSettle` to payment type to collection mode,
 * and the amount to come in is then taken from the caller's figure and from the installments that
 * settle themselves.
 */
import type { PlannedInstallment, SettlementMode } from '@/finance/model/charge.ts';
import { localDateOf } from '@/lib/dates.ts';
import { fromCents, sumCents, toCents } from '@/lib/money.ts';
import type { CollectionMode } from './batch-installments.ts';
import { type BillingTerms, isImmediateAndDue } from './planned-installments.ts';

export type BatchPaymentType = 'receivable' | 'cash_sale';

/** How a batch is paid, as the caller gives it. */
export interface BatchTerms extends Omit<BillingTerms, 'now'> {
  installments: readonly PlannedInstallment[];
  paymentType?: BatchPaymentType | undefined;
  settlementMode?: SettlementMode | undefined;
  collectionMode?: CollectionMode | undefined;
  /**
   * Counts only when collecting now or with `autoSettle`; otherwise it is ignored.
   */
  amountReceivedNow?: number | undefined;
  paymentCondition?: string | undefined;
  installmentIntervalDays?: number | undefined;
  notes?: string | undefined;
}

export interface BatchReceipt {
  paymentType: BatchPaymentType;
  settlementMode: SettlementMode;
  collectionMode: CollectionMode;
  /** To come in with the closing, at most what earlier payments leave open. */
  requestedReceivedNow: number;
  /**
   * Already contained in `requestedReceivedNow`, so the two must not be added.
   */
  explicitAutoSettleAmount: number;
}

/** Fills in what the caller leaves open, and tells how much the closing is to count as paid. */
export function resolveBatchReceipt(
  terms: BatchTerms,
  netAmount: number,
  { hasPreserved, now }: { hasPreserved: boolean; now: string },
): BatchReceipt {
  const { installments, paymentMethod, autoSettle = false } = terms;
  const { paymentType = autoSettle ? 'cash_sale' : 'receivable' } = terms;
  const isReceivedNow = autoSettle || paymentType === 'cash_sale';
  const { collectionMode = isReceivedNow ? 'receive_now' : 'open' } = terms;
  const today = localDateOf(now);
  const atMostNet = (cents: number) => fromCents(Math.min(Math.max(0, cents), toCents(netAmount)));

  const settled = installments.filter((planned) => {
    if (autoSettle || planned.autoSettle) return true;
    // An explicit `false` keeps an installment open. The payment method decides only where nothing
    // was said, nothing is collected now and no earlier payment counts.
    const isLeftToMethod =
      planned.autoSettle === undefined && collectionMode !== 'receive_now' && !hasPreserved;
    return isLeftToMethod && isImmediateAndDue(planned.paymentMethod ?? paymentMethod, planned.dueAt, today);
  });
  const explicitAutoSettleAmount = atMostNet(
    sumCents(settled.flatMap(({ amount, feeAmount }) => [amount, feeAmount])),
  );
  const { amountReceivedNow = autoSettle ? netAmount : 0 } = terms;
  const receivedNow =
    collectionMode === 'receive_now' || autoSettle ? atMostNet(toCents(amountReceivedNow)) : 0;
  // The greater of the two, not their sum, since the settled installments are part of what comes
  // in: 30 received now with a self-settling installment of 50 requests 50, and 70 received
  // requests 70.
  return {
    paymentType,
    settlementMode: terms.settlementMode ?? (autoSettle ? 'auto' : 'manual'),
    collectionMode,
    requestedReceivedNow: Math.max(receivedNow, explicitAutoSettleAmount),
    explicitAutoSettleAmount,
  };
}
