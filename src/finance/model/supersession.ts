/** The marks that batch closing, repairs and reconciliations leave on a record they take out of use. */
export interface Supersession {
  supersededAt?: string | null;
  supersededByBatchId?: string | null;
  replacedByBatchId?: string | null;
  cancellationReason?: string | null;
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
