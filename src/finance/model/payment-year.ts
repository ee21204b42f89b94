import { addDays, isFarAhead, isLongAgo, localDateOf } from '@/lib/dates.ts';

/** A deposit comes before its visit, and no earlier. */
const LONGEST_ADVANCE_DAYS = 60;

/**
 * In January many still write last year: the money would be in that year's cash book, and missing from this one's for
 * good, for what is taken back counts today. `since` is the day of the visit or invoice; empty where none is known.
 */
export function isOfWrongYear(paidAt: string, since: string): boolean {
  const isTooEarly = paidAt < addDays(localDateOf(since), -LONGEST_ADVANCE_DAYS);
  return isFarAhead(paidAt) || (isLongAgo(paidAt) && isTooEarly);
}
