import { fromCents, sumCents, toCents } from '@/lib/money.ts';
import { isOneOf, pickFields } from '@/lib/values.ts';
import { keepEveryEntry, type RecordParts } from '@/sync/model/record-parts.ts';
import { derivePayableStatus } from './payable-status.ts';
import type { PayableTitle } from './payable-title.ts';

/** One bill may be paid in parts by the office and from the road. */
export const PAYABLE_PARTS: RecordParts = {
  entries: ['settlements'],
  texts: [],
  together: [['status', 'paidAmount', 'lastPaymentAt', 'lastPaymentMethod', 'lastPaymentNotes']],
};

/** Counts what either device paid. Beyond the bill it was one payment, entered twice. */
export function addUpSettlements(
  merged: PayableTitle,
  { own, servers }: { own: PayableTitle; servers: PayableTitle },
): PayableTitle {
  const settlements = keepEveryEntry(
    merged.settlements ?? [],
    own.settlements ?? [],
    servers.settlements ?? [],
  );
  if (settlements.length === 0) return merged;
  const paidCents =
    sumCents(settlements.map(({ amount }) => amount)) + Math.max(...[own, servers].map(unlistedCents));
  const paidAmount = fromCents(
    Math.max(toCents(merged.paidAmount), Math.min(paidCents, toCents(merged.netAmount))),
  );
  const { netAmount, dueAt, updatedAt } = merged;
  // Whoever moved its due date meanwhile knew of no payment either.
  const isOwed = isOneOf(['approved', 'overdue', 'partial', 'paid'], merged.status);
  const status = isOwed ? derivePayableStatus(netAmount, paidAmount, dueAt, updatedAt) : merged.status;
  // Whoever cancelled the bill knew of no payment. The cash book needs its day.
  const lastPaid = [merged, own, servers].find(({ lastPaymentAt }) => lastPaymentAt) ?? merged;
  return {
    ...merged,
    ...pickFields(lastPaid, ['lastPaymentAt', 'lastPaymentMethod', 'lastPaymentNotes']),
    settlements,
    paidAmount,
    status: status === 'cancelled' && paidAmount > 0 ? 'blocked' : status,
  };
}

/** Paid with an earlier program, which kept the sum alone. */
function unlistedCents({ paidAmount, settlements = [] }: PayableTitle): number {
  return Math.max(0, toCents(paidAmount) - sumCents(settlements.map(({ amount }) => amount)));
}
