export const DOSE_FREQUENCY_PER_DAY = { sid: 1, bid: 2, tid: 3, qid: 4 } as const;

export type DoseFrequency = 'once' | keyof typeof DOSE_FREQUENCY_PER_DAY | 'custom';

const HOUR_MS = 60 * 60 * 1000;
const MAX_DOSES = 60;

/**
 * The due times of a prescription, from the first dose on. A frequency without a usable interval gives the
 * first dose alone: a blank interval must not read as a dose every hour.
 */
export function buildDoseSchedule(
  startAt: string,
  frequency: DoseFrequency,
  durationDays: number | null | undefined,
  customIntervalHours: number | null | undefined,
): string[] {
  if (frequency === 'once') return Number.isNaN(Date.parse(startAt)) ? [] : [startAt];
  const intervalHours = doseIntervalHours(frequency, customIntervalHours);
  const doses = Math.round((wholeAtLeastOne(durationDays) * 24) / intervalHours);
  return buildIntervalSchedule(startAt, intervalHours, doses);
}

/** Not a number when the frequency names no interval. */
export function doseIntervalHours(
  frequency: DoseFrequency,
  customIntervalHours: number | null | undefined,
): number {
  if (frequency === 'once') return Number.NaN;
  if (frequency !== 'custom') return 24 / DOSE_FREQUENCY_PER_DAY[frequency];
  return Math.max(1, Math.floor(customIntervalHours ?? Number.NaN));
}

export function buildIntervalSchedule(startAt: string, intervalHours: number, count: number): string[] {
  const start = Date.parse(startAt);
  if (Number.isNaN(start)) return [];
  const interval = wholeAtLeastOne(intervalHours) * HOUR_MS;
  const doses = Math.min(MAX_DOSES, wholeAtLeastOne(count));
  return Array.from({ length: doses }, (_, dose) => new Date(start + dose * interval).toISOString());
}

function wholeAtLeastOne(value: number | null | undefined): number {
  return Math.max(1, Math.floor(value || 1));
}
