import { isCalendarDate, localDateOf, toLocalDateString } from '@/lib/dates.ts';
import { toCents } from '@/lib/money.ts';
import type { PayableStatus, PayableTitle } from './payable-title.ts';

/** The state that the amounts and the due date give. Money paid outranks lateness. */
export function derivePayableStatus(
  netAmount: number,
  paidAmount: number,
  dueAt: string,
  now: string,
): PayableStatus {
  if (toCents(paidAmount) >= toCents(netAmount)) return 'paid';
  if (toCents(paidAmount) > 0) return 'partial';
  return isPayableOverdue(dueAt, 'approved', new Date(now)) ? 'overdue' : 'approved';
}

/** Not before the due day has ended in the clinic. */
export function isPayableOverdue(dueAt: string, status: PayableStatus, now = new Date()): boolean {
  const dueDay = localDateOf(dueAt);
  return isUnsettled(status) && isCalendarDate(dueDay) && dueDay < toLocalDateString(now);
}

export function isPayableDueToday(dueAt: string, status: PayableStatus, now = new Date()): boolean {
  return isUnsettled(status) && localDateOf(dueAt) === toLocalDateString(now);
}

export function isUnsettled(status: PayableStatus): boolean {
  return status !== 'paid' && status !== 'cancelled';
}

/** An invoice's titles go with their invoice. */
export function mayCancelPayable({
  id,
  sourceKey,
  status,
  paidAmount,
}: Pick<PayableTitle, 'id' | 'sourceKey' | 'status' | 'paidAmount'>): boolean {
  return sourceKey === `manual:${id}` && isUnsettled(status) && toCents(paidAmount) <= 0;
}
