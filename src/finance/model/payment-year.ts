import { addDays, HALF_A_YEAR, isFarAhead, isLongAgo, localDateOf } from '@/lib/dates.ts';

/**
 * In January many still write last year: the money would be in that year's cash book, and missing from this one's for
 * good, for what is taken back counts today. Nobody pays half a year before a visit or an invoice: `since` is the day of
 * what is paid; empty where none is known.
 */
export function isOfWrongYear(paidAt: string, since: string): boolean {
  const isLongBefore = paidAt < addDays(localDateOf(since), -HALF_A_YEAR);
  return isFarAhead(paidAt) || (isLongAgo(paidAt) && isLongBefore);
}
