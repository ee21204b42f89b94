import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { toCents } from '@/lib/money.ts';

/** When the installments of a bill are due, paid ones too, as long as something of it is owed. */
export function listOwedDates({
  charge,
  installments,
}: Pick<ChargeRecords, 'charge' | 'installments'>): string[] {
  const latest = installments
    .map(({ createdAt }) => createdAt)
    .sort()
    .at(-1);
  // Reopened unpaid, the bill was put aside with all that it asked for; so was what it asked for before, if corrected twice.
  const asked = installments.filter(({ status, createdAt }) =>
    charge.status === 'cancelled' ? createdAt === latest : status !== 'cancelled',
  );
  const isOwed = asked.some(({ paidAmount, totalDue }) => toCents(paidAmount) < toCents(totalDue));
  return isOwed ? asked.map(({ dueAt }) => dueAt.slice(0, 10)).sort() : [];
}
