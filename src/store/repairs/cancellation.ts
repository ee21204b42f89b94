/** What takes a charge or an installment out of use. Left on a live one, any of these hides it from every list. */
export const NO_CANCELLATION = {
  cancelledAt: null,
  cancellationReason: null,
  supersededAt: null,
  supersededByBatchId: null,
  replacedByBatchId: null,
} as const;
