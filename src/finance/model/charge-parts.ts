import type { RecordParts } from '@/sync/model/record-parts.ts';

/** A bill may be corrected in the stable while the office takes a payment for it. */
export const CHARGE_PARTS: RecordParts = {
  entries: [],
  texts: [],
  together: [['grossAmount', 'netAmount', 'discountAmount', 'discountType', 'discountMode', 'discountValue']],
};

/** Written together with the installments, by each payment too. */
export const FIELDS_OF_PAYMENT = [
  'totalAmount',
  'paidAmount',
  'billingType',
  'installmentCount',
  'dueAt',
  'status',
  'cancelledAt',
  'cancellationReason',
  'supersededAt',
  'supersededByBatchId',
  'replacedByBatchId',
] as const;
