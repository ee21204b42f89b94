/*
 * Sorts open installments into bands by how many days ago they fell due, and works out the overdue
 * share and an average age weighted by amount. Bands, totals and counts all start from one
 * filtered list, so they speak of the same installments. An age above 0 is overdue; 0 is due today
 * and counts as not yet late.
 */
import { daysBetweenIsoDates } from '@/lib/dates.ts';
import { sumMoney } from '@/lib/money.ts';
import type { OpenInstallment } from './operational-report.ts';

interface AgeBand {
  label: string;
  /** The most days overdue that still belong to it. */
  upTo: number;
  tone: 'success' | 'warning' | 'danger';
}

/**
 * Has to stay in ascending order of upTo, because a band begins just above the end of the one
 * before it. The open end of the last one catches whatever is older.
 */
const BANDS: readonly AgeBand[] = [
  { label: 'A vencer', upTo: 0, tone: 'success' },
  { label: '1–30 dias', upTo: 30, tone: 'warning' },
  { label: '31–60 dias', upTo: 60, tone: 'warning' },
  { label: '61–90 dias', upTo: 90, tone: 'danger' },
  { label: '90+ dias', upTo: Number.POSITIVE_INFINITY, tone: 'danger' },
];

export interface AgingBucket extends Pick<AgeBand, 'label' | 'tone'> {
  amount: number;
  /** Installments. */
  count: number;
}

export interface ReceivablesAging {
  referenceDate: string;
  buckets: AgingBucket[];
  totalOpen: number;
  totalOverdue: number;
  openCount: number;
  /** In percent of what is open. */
  overdueShare: number;
  /** How many days ago the average overdue real fell due; null when none did. */
  weightedAverageAge: number | null;
}

/** How long ago each open real fell due. */
export function computeReceivablesAging(
  installments: readonly Pick<OpenInstallment, 'remaining' | 'dueDay'>[],
  today: string,
): ReceivablesAging {
  // Leaves out what has no readable due day or nothing remaining. Written as a negated comparison,
  // the test drops NaN as well.
  const open = installments.flatMap(({ remaining, dueDay }) => {
    const age = daysBetweenIsoDates(today, dueDay);
    return age === null || !(remaining > 0) ? [] : [{ remaining, age }];
  });
  const overdue = open.filter(({ age }) => age > 0);
  const [totalOpen, totalOverdue] = [sumRemaining(open), sumRemaining(overdue)];
  // With 100 late by 10 days and 300 late by 30, this is 10,000; divided by 400 it gives 25 days,
  // where a plain average would say 20.
  const weightedDays = overdue.reduce((sum, { remaining, age }) => sum + remaining * age, 0);
  return {
    referenceDate: today,
    buckets: BANDS.map(({ label, tone, upTo }, place) => {
      const above = BANDS[place - 1]?.upTo ?? Number.NEGATIVE_INFINITY;
      const within = open.filter(({ age }) => age > above && age <= upTo);
      return { label, tone, amount: sumRemaining(within), count: within.length };
    }),
    totalOpen,
    totalOverdue,
    openCount: open.length,
    overdueShare: totalOpen > 0 ? (totalOverdue / totalOpen) * 100 : 0,
    weightedAverageAge: totalOverdue > 0 ? weightedDays / totalOverdue : null,
  };
}

function sumRemaining(installments: readonly { remaining: number }[]): number {
  return sumMoney(installments.map(({ remaining }) => remaining));
}
