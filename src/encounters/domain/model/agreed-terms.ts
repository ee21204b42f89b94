import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { MONEY_PAYMENT_METHODS, type MoneyPaymentMethod } from '@/finance/model/receivable-labels.ts';
import { sumMoney, toCents } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';

type Bill = Pick<ChargeRecords, 'charge' | 'installments'>;
type Installments = ChargeRecords['installments'];

/** How a visit was to be paid before it was corrected, where it wasn't. */
export interface AgreedTerms {
  /** Of its installments; of paid ones too, as long as several are owed: the next plan asks for the whole bill. */
  dueDates: readonly string[];
  /** What the first of them asked for that are paid. */
  paidInstallments: readonly number[];
  method: MoneyPaymentMethod;
}

export function readAgreedTerms(bill: Bill, method: unknown): Partial<AgreedTerms> {
  const [unpaid, billed] = [listDays(listUnpaid(bill)), listBilled(bill)];
  const [firstUnpaid] = unpaid;
  if (firstUnpaid === undefined) return {};
  const dueDates = unpaid.length > 1 ? listDays(billed) : unpaid;
  return {
    dueDates,
    paidInstallments: dueDates
      .filter((day) => day < firstUnpaid)
      .map((day) =>
        sumMoney(billed.filter(({ dueAt }) => dueAt.startsWith(day)).map(({ amount }) => amount)),
      ),
    ...(isOneOf(MONEY_PAYMENT_METHODS, method) && { method }),
  };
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
