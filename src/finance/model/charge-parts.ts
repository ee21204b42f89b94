import type { RecordParts } from '@/sync/model/record-parts.ts';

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

/** A bill may be corrected in the stable while the office takes a payment for it. */
export const CHARGE_PARTS: RecordParts = {
  entries: ['paymentDifferences'],
  texts: [],
  together: [
    ['grossAmount', 'netAmount', 'discountAmount', 'discountType', 'discountMode', 'discountValue'],
    FIELDS_OF_PAYMENT,
  ],
};

/** What is used and what is left follows from the uses. */
export const CREDIT_PARTS: RecordParts = {
  entries: ['uses'],
  texts: [],
  together: [['appliedToChargeId', 'appliedAt']],
};

export const BATCH_PARTS: RecordParts = {
  entries: [],
  texts: [],
  together: [
    ['encounterIds', 'encounterCount'],
    [
      ...['status', 'chargeId', 'completedAt', 'cancelledAt', 'cancellationReason', 'errorMessage'],
      ...['supersededAt', 'supersededByBatchId', 'replacedByBatchId'],
    ],
  ],
};
