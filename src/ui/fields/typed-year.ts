const YEARS_AHEAD = 20;

export function hasWholeYear(date: string): boolean {
  return date >= '1000';
}

/** "12/03/26" is meant as 2026, "12/03/98" as 1998: no date lies further ahead than some contracts do. */
export function completeTypedYear(date: string, thisYear: number): string {
  const year = Number(date.slice(0, 4));
  if (year === 0 || year > 99) return date;
  const century = Math.floor(thisYear / 100) * 100;
  const whole = century + year > thisYear + YEARS_AHEAD ? century - 100 + year : century + year;
  return `${whole}${date.slice(4)}`;
}
