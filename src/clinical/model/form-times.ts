import { toLocalDateString } from '@/lib/dates.ts';

/** "2026-03-10T14:30" in the clinic's time, as a date field with a time holds it; empty for what is no time. */
export function toLocalDateTime(time: Date): string {
  return Number.isNaN(time.getTime()) ? '' : `${toLocalDateString(time)}T${time.toTimeString().slice(0, 5)}`;
}

export function toInstant(localDateTime: string): string | undefined {
  const time = new Date(localDateTime);
  return Number.isNaN(time.getTime()) ? undefined : time.toISOString();
}
