/** The marks that batch closing, repairs and reconciliations leave on a record they take out of use. */
export interface Supersession {
  cancelledAt?: string | null;
  supersededAt?: string | null;
  supersededByBatchId?: string | null;
  replacedByBatchId?: string | null;
  cancellationReason?: string | null;
}

/** What takes a charge or an installment out of use. Left on a live one, any of these hides it from every list. */
export const NO_CANCELLATION = {
  cancelledAt: null,
  cancellationReason: null,
  supersededAt: null,
  supersededByBatchId: null,
  replacedByBatchId: null,
} as const;

/**
 * Whether a bill or a batch still stands. Whatever was cancelled or replaced asks for no money and takes none; any mark says
 * so, also where an earlier program left the status as it was.
 */
export function isInForce(record: Supersession & { status: string }): boolean {
  return record.status !== 'cancelled' && !record.cancelledAt && !isFinancialRecordSuperseded(record);
}

/**
 * Whether money that was noted on a charge counts there, also once the charge is cancelled: a visit that is being corrected
 * was paid all the same. Where another charge took this one's place, the money went along.
 */
export function keepsPayments(charge: Supersession): boolean {
  return !charge.supersededAt && !charge.supersededByBatchId && !charge.replacedByBatchId;
}

/** Holds for charges, installments and batch closes alike. */
export function isFinancialRecordSuperseded(record: Supersession): boolean {
  return Boolean(
    record.supersededAt ||
      record.supersededByBatchId ||
      record.replacedByBatchId ||
      record.cancellationReason,
  );
}
