/*
 * Shows how far the overdue money hangs on a few debtors. The debts are grouped by debtor, added
 * up and sorted with the largest first; the first six become rows, the others one count and one
 * sum. Both the cut and the 80 % figure rest on that order.
 */
import { groupBy } from '@/lib/group-by.ts';
import { sumCents, sumMoney } from '@/lib/money.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import type { OverdueDebt } from './overdue-debts.ts';

export interface DebtorRow {
  key: string;
  clientName: string;
  amount: number;
  chargeCount: number;
  oldestDaysOverdue: number;
}

export interface DebtorConcentration {
  /** The largest. */
  rows: DebtorRow[];
  othersCount: number;
  othersAmount: number;
  /** How many debtors make up 80 % of what is overdue; null when nothing is. */
  clientsFor80Percent: number | null;
}

const SHOWN_DEBTORS = 6;

export function computeDebtorConcentration(debts: readonly OverdueDebt[]): DebtorConcentration {
  // Two clients of one name are two debtors; only debts of nobody known go by the name.
  const groups = groupBy(debts, ({ clientId, clientName }) => clientId || `name:${clientName.trim()}`);
  const debtors = [...groups]
    .map(([key, owed]) => ({
      key,
      clientName: owed[0]?.clientName.trim() || 'Cliente não identificado',
      amount: sumMoney(owed.map(({ remaining }) => remaining)),
      chargeCount: owed.length,
      oldestDaysOverdue: Math.max(...owed.map(({ daysOverdue }) => daysOverdue)),
    }))
    .sort(largestFirst);
  const others = debtors.slice(SHOWN_DEBTORS);
  return {
    rows: debtors.slice(0, SHOWN_DEBTORS),
    othersCount: others.length,
    othersAmount: sumMoney(others.map(({ amount }) => amount)),
    clientsFor80Percent: countFor80Percent(debtors.map(({ amount }) => amount)),
  };
}

function largestFirst(a: DebtorRow, b: DebtorRow): number {
  return (
    b.amount - a.amount ||
    b.oldestDaysOverdue - a.oldestDaysOverdue ||
    compareAlphaNumeric(a.clientName, b.clientName)
  );
}

function countFor80Percent(amounts: readonly number[]): number | null {
  const total = sumCents(amounts);
  if (total === 0) return null;
  // Gives the fewest debtors who reach 80 %, which holds because the amounts come largest first.
  // Of 50, 30 and 20 the first two make 80 of 100, so the answer is 2. Comparing ten times the
  // part with eight times the whole avoids the fraction 0.8.
  return amounts.findIndex((_, place) => sumCents(amounts.slice(0, place + 1)) * 10 >= total * 8) + 1;
}
