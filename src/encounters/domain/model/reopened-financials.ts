/*
 * Keeps a note of the former bill with a reopened encounter and reads it back. The note is built
 * from the charge and its payments; later it is looked up in the encounter's `raw` data, where a
 * guard decides whether it can be used.
 */
import type { Charge } from '@/finance/model/charge.ts';
import { sumEffectivePayments } from '@/finance/model/receivable-rules.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { isPlainObject } from '@/lib/values.ts';
import type { Encounter } from './encounter.ts';

/** What a reopened encounter remembers of its bill, so that its next one counts what was paid. */
export interface ReopenedFinancialContext {
  previousChargeId?: string | null;
  previousBatchCloseId?: string | null;
  preservedPaymentIds?: string[];
  preservedPaidAmount?: number;
  reopenedAt?: string;
  /** By which it was to be paid. */
  previousPaymentMethod?: string;
  previousPaymentCondition?: string;
}

export function isReopenedFinancialContext(value: unknown): value is ReopenedFinancialContext {
  if (!isPlainObject(value)) return false;
  const { previousChargeId, previousBatchCloseId, preservedPaymentIds, preservedPaidAmount } = value;
  const { reopenedAt, previousPaymentMethod, previousPaymentCondition } = value;
  const terms = [previousPaymentMethod, previousPaymentCondition];
  // An absent or null field passes, because a value of the right type stands in for it: an empty
  // object is a valid context.
  return (
    [previousChargeId, previousBatchCloseId, reopenedAt, ...terms].every(
      (text) => typeof (text ?? '') === 'string',
    ) &&
    Array.isArray(preservedPaymentIds ?? []) &&
    typeof (preservedPaidAmount ?? 0) === 'number'
  );
}

export function readReopenedFinancialContext({
  raw,
}: Pick<Encounter, 'raw'>): ReopenedFinancialContext | undefined {
  // No `raw` and a malformed context both end as undefined.
  const context = raw?.reopenedFinancialContext;
  return isReopenedFinancialContext(context) ? context : undefined;
}

export function createReopenedFinancialContext(
  charge: Pick<Charge, 'id' | 'batchCloseId'>,
  effectivePayments: readonly Payment[],
  reopenedAt: string,
): ReopenedFinancialContext {
  // Every payment given has its id kept, so the caller passes only those that count. The payment
  // terms stay unset here.
  return {
    previousChargeId: charge.id,
    previousBatchCloseId: charge.batchCloseId,
    preservedPaymentIds: effectivePayments.map(({ id }) => id),
    preservedPaidAmount: sumEffectivePayments(effectivePayments),
    reopenedAt,
  };
}
