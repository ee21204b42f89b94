import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { sumMoney, toCents } from '@/lib/money.ts';

type Bill = Pick<ChargeRecords, 'charge' | 'installments'>;
type Installments = ChargeRecords['installments'];

/** When the installments of a bill are due, paid ones too, as long as several are owed: the next plan asks for the whole bill. */
export function listOwedDates(bill: Bill): string[] {
  const unpaid = listDays(listUnpaid(bill));
  return unpaid.length > 1 ? listDays(listBilled(bill)) : unpaid;
}

/** What those of them asked for that come before the first unpaid one. */
export function listPaidInstallments(bill: Bill): number[] {
  const [firstUnpaid = ''] = listDays(listUnpaid(bill));
  const billed = listBilled(bill);
  return listOwedDates(bill)
    .filter((day) => day < firstUnpaid)
    .map((day) => sumMoney(billed.filter(({ dueAt }) => dueAt.startsWith(day)).map(({ amount }) => amount)));
}

/** Each once: corrected before, a bill asks for the rest of a part payment beside it. */
function listDays(installments: Installments): string[] {
  return [...new Set(installments.map(({ dueAt }) => dueAt.slice(0, 10)))].sort();
}

function listUnpaid(bill: Bill): Installments {
  return bill.installments.filter(
    (each) => isAsked(bill, each) && toCents(each.paidAmount) < toCents(each.totalDue),
  );
}

/** Corrected twice, a bill no longer asks for what was paid before: left out, its part would fall to the next installment. */
function listBilled(bill: Bill): Installments {
  return bill.installments.filter((each) => isAsked(bill, each) || each.paidAmount > 0);
}

/** Reopened, the bill was put aside with all that it asked for. What it asked for before an earlier correction was so before. */
function isAsked({ charge }: Bill, { status, cancelledAt = null }: Installments[number]): boolean {
  return charge.status === 'cancelled'
    ? cancelledAt === (charge.cancelledAt ?? null)
    : status !== 'cancelled';
}
