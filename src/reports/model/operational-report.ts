/*
 * Sums payments, open installments and visits of a range into totals and into buckets, one for
 * each day or, in a longer range, for each month. The empty buckets are laid out first, then every
 * value is added to its bucket and to the totals in the same step, so that the two agree. Laying
 * out and looking up must choose between days and months by the same limit, or the keys wouldn't
 * match.
 */
import { addDays, daysBetweenIsoDates } from '@/lib/dates.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { isFiniteNumber } from '@/lib/values.ts';
import type { ReportRange } from './dashboard-period.ts';
import { type DayRange, isWithin, monthOfDate } from './day-keys.ts';

/** What one installment still asks for. */
export interface OpenInstallment {
  remaining: number;
  /** A calendar day; empty when nobody can say. */
  dueDay: string;
  isOverdue: boolean;
}

/** What came in and who came, by calendar day. */
export interface PeriodActivity {
  /** Money returned is negative. */
  payments: readonly { day: string; amount: number }[];
  /** Of a visit that isn't billed the amount is null. */
  encounters: readonly { day: string; billedAmount: number | null }[];
}

export interface OperationalReportSource extends PeriodActivity {
  installments: readonly OpenInstallment[];
}

/** One day, or one month of a longer period. */
export interface ReportBucket {
  key: string;
  label: string;
  revenue: number;
  receivable: number;
  overdue: number;
  encounters: number;
}

export interface OperationalReport {
  range: ReportRange;
  totals: Omit<ReportBucket, 'key' | 'label'> & {
    billed: number;
    billedEncounters: number;
    averageTicket: number | null;
  };
  buckets: ReportBucket[];
}

/** Named beside the figures, for whoever asks where they come from. */
export const REPORT_RULE = 'dashboard.operational-report.v1';
export const REPORT_SOURCE = 'projeção local de pagamentos, parcelas e atendimentos';

/**
 * In days, both ends included: a range of 45 days gets 45 buckets, one of 46 gets a bucket for
 * each month it touches.
 */
const LONGEST_DAILY_REPORT = 45;

export function buildOperationalReport(
  source: OperationalReportSource,
  range: ReportRange,
): OperationalReport {
  const buckets = new Map(buildReportBuckets(range).map((bucket) => [bucket.key, bucket]));
  const isMonthly = countRangeDays(range) > LONGEST_DAILY_REPORT;
  const totals = { revenue: 0, receivable: 0, overdue: 0, encounters: 0 };

  // A day without a bucket is left out of the totals too. Money is added by way of cents, so that
  // fractions don't pile up; visits are plain counts.
  function add(field: keyof typeof totals, day: string, value: number) {
    const bucket = buckets.get(isMonthly ? monthOfDate(day) : day);
    if (!bucket) return;
    for (const figures of [totals, bucket]) {
      figures[field] = field === 'encounters' ? figures[field] + value : addMoney(figures[field], value);
    }
  }

  // The range has to be checked before adding: in a monthly report starting on 10 March, a payment
  // of 5 March would else find the bucket of March.
  for (const { day, amount } of source.payments) if (isWithin(day, range)) add('revenue', day, amount);
  for (const { dueDay, remaining, isOverdue } of source.installments)
    if (isWithin(dueDay, range)) add(isOverdue ? 'overdue' : 'receivable', dueDay, remaining);
  const visits = source.encounters.filter(({ day }) => isWithin(day, range));
  for (const { day } of visits) add('encounters', day, 1);

  // Visits without an amount drop out here but stay in the encounters count. Amounts of 100, null
  // and 200 give 300 billed, 2 billed encounters and an average of 150.
  const billedAmounts = visits.map(({ billedAmount }) => billedAmount).filter(isFiniteNumber);
  const billed = billedAmounts.reduce(addMoney, 0);
  const billedEncounters = billedAmounts.length;
  const averageTicket = billedEncounters > 0 ? billed / billedEncounters : null;
  return {
    range,
    totals: { ...totals, billed, billedEncounters, averageTicket },
    buckets: [...buckets.values()],
  };
}

export function countRangeDays({ startDate, endDate }: DayRange): number {
  // Both ends count: 1 to 3 March differ by 2 days and give 3. A reversed range, or one whose
  // difference can't be told, still gives 1.
  return Math.max(1, (daysBetweenIsoDates(endDate, startDate) ?? 0) + 1);
}

export function buildReportBuckets(range: DayRange): ReportBucket[] {
  const { startDate } = range;
  const days = Array.from({ length: countRangeDays(range) }, (_, place) => addDays(startDate, place));
  if (days.length <= LONGEST_DAILY_REPORT)
    return days.map((day) => emptyBucket(day, `${day.slice(8)}/${day.slice(5, 7)}`));
  // A Set keeps the order in which months are first met, so the buckets stay in order of time.
  return [...new Set(days.map(monthOfDate))].map((month) => emptyBucket(month, nameMonth(month)));
}

const shortMonth = new Intl.DateTimeFormat('pt-BR', { month: 'short', year: '2-digit' });

function nameMonth(month: string): string {
  // Noon in the middle of the month, read as local time: a bare date is read as UTC, and the 1st
  // could then be shown as the month before.
  return shortMonth.format(new Date(`${month}-15T12:00:00`));
}

function emptyBucket(key: string, label: string): ReportBucket {
  return { key, label, revenue: 0, receivable: 0, overdue: 0, encounters: 0 };
}

function addMoney(total: number, amount: number): number {
  return fromCents(toCents(total) + toCents(amount));
}
