import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { toCents } from '@/lib/money.ts';

/** Each once: corrected before, a bill asks for the rest of a part payment beside it. */
const listDays = (installments: ChargeRecords['installments']): string[] =>
  [...new Set(installments.map(({ dueAt }) => dueAt.slice(0, 10)))].sort();

/** When the installments of a bill are due, paid ones too, as long as several are owed: the next plan asks for the whole bill. */
export function listOwedDates({
  charge,
  installments,
}: Pick<ChargeRecords, 'charge' | 'installments'>): string[] {
  // Reopened, the bill was put aside with all that it asked for. What it asked for before an earlier correction was so before.
  const asked = installments.filter(({ status, cancelledAt = null }) =>
    charge.status === 'cancelled' ? cancelledAt === (charge.cancelledAt ?? null) : status !== 'cancelled',
  );
  const unpaid = listDays(
    asked.filter(({ paidAmount, totalDue }) => toCents(paidAmount) < toCents(totalDue)),
  );
  // Corrected twice, a bill no longer asks for what was paid before: left out, its part would fall to the next installment.
  const paid = installments.filter(({ paidAmount }) => paidAmount > 0);
  return unpaid.length > 1 ? listDays([...asked, ...paid]) : unpaid;
}
