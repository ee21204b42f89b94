/** The marks that batch closing, repairs and reconciliations leave on a record they take out of use. */
export interface Supersession {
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

/** Holds for charges, installments and batch closes alike. */
export function isFinancialRecordSuperseded(record: Supersession): boolean {
  return Boolean(
    record.supersededAt ||
      record.supersededByBatchId ||
      record.replacedByBatchId ||
      record.cancellationReason,
  );
}
