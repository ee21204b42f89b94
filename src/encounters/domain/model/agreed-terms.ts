import { type ChargeRecords, openPartOf } from '@/finance/model/charge-balance.ts';
import { MONEY_PAYMENT_METHODS, type MoneyPaymentMethod } from '@/finance/model/receivable-labels.ts';
import { daysBetweenIsoDates, todayLocalDate } from '@/lib/dates.ts';
import { sumCents, sumMoney, toCents } from '@/lib/money.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { isOneOf } from '@/lib/values.ts';
import type { InstallmentSchedule } from './installment-schedule.ts';
import type { ReopenedFinancialContext } from './reopened-financials.ts';

type Bill = Pick<ChargeRecords, 'charge' | 'installments'>;
type Installments = ChargeRecords['installments'];
type Schedule = Omit<InstallmentSchedule, 'total'>;

/** What closing proposes as the wording of whatever is paid there and then. */
export const AT_ONCE = 'À vista';

/** How visits were to be paid before they were corrected, where they weren't. */
export interface AgreedTerms {
  /** Of its installments; of paid ones too, as long as several are owed: the next plan asks for the whole bill. */
  dueDates: readonly string[];
  /** What each of them asked for. */
  amounts: readonly number[];
  /** What the first of them asked for that are paid. */
  paidInstallments: readonly number[];
  method: MoneyPaymentMethod;
  /** As somebody worded it; also of a visit that was paid. */
  paymentCondition: string;
}

export const NOTHING_AGREED: AgreedTerms = {
  dueDates: [],
  amounts: [],
  paidInstallments: [],
  method: 'pix',
  paymentCondition: '',
};

/** As a form proposes it: of what nobody has agreed upon, all is due today. */
export function readSchedule({ dueDates }: AgreedTerms): Schedule {
  const [firstDueAt = todayLocalDate(), secondDueAt] = dueDates;
  return {
    firstDueAt,
    count: Math.max(1, dueDates.length),
    intervalDays: (secondDueAt && daysBetweenIsoDates(secondDueAt, firstDueAt)) || 30,
  };
}

/** Until somebody plans them anew: counted by the interval of the first two, "dia 5" would become the 27th. */
export function listKeptDays(agreed: AgreedTerms, planned: Schedule): readonly string[] {
  const { firstDueAt, count, intervalDays } = readSchedule(agreed);
  const isAsAgreed =
    planned.firstDueAt === firstDueAt && planned.count === count && planned.intervalDays === intervalDays;
  return isAsAgreed ? agreed.dueDates : [];
}

/**
 * What all but the last installment go on asking for where the corrected visits cost the same: in equal parts, half of R$ 400 that
 * are due in April would be asked for later.
 */
export function listAgreedAmounts({ amounts }: AgreedTerms, total: number): readonly number[] {
  return sumCents(amounts) === toCents(total) ? amounts.slice(0, -1) : [];
}

export function readAgreedTerms(bill: Bill, reopened: ReopenedFinancialContext = {}): Partial<AgreedTerms> {
  const { previousPaymentMethod: method, previousPaymentCondition: paymentCondition } = reopened;
  const worded = presentFields({ paymentCondition });
  const [unpaid, billed] = [listDays(listUnpaid(bill)), listBilled(bill)];
  const [firstUnpaid] = unpaid;
  // What was paid of a bill that another one replaced pays that one: a visit that it leaves out is owed.
  const isReplaced = Boolean(bill.charge.supersededAt);
  if (firstUnpaid === undefined) return { ...worded, ...(isReplaced && { dueDates: [todayLocalDate()] }) };
  const dueDates = unpaid.length > 1 && !isReplaced ? listDays(billed) : unpaid;
  const amounts = dueDates.map((day) =>
    sumMoney(billed.filter(({ dueAt }) => dueAt.startsWith(day)).map((each) => askedFor(bill, each))),
  );
  return {
    ...worded,
    dueDates,
    amounts,
    paidInstallments: amounts.slice(0, dueDates.filter((day) => day < firstUnpaid).length),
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

/** What an earlier correction left unpaid of an installment is asked for by another one beside it. */
function askedFor(bill: Bill, installment: Installments[number]): number {
  const { amount } = installment;
  return isAsked(bill, installment) ? amount : sumMoney([amount, -openPartOf(installment)]);
}

/** Reopened, the bill was put aside with all that it asked for. What it asked for before an earlier correction was so before. */
function isAsked({ charge }: Bill, { status, cancelledAt = null }: Installments[number]): boolean {
  return charge.status === 'cancelled'
    ? cancelledAt === (charge.cancelledAt ?? null)
    : status !== 'cancelled';
}
