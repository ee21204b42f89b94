/*
 * Keeps a reading as the strings that were typed and turns them into a `Reading` once they pass
 * the checks. `readReading` gathers the missing recorder, impossible values and unreadable numbers
 * before it refuses, so they are reported together. Numbers that were left blank are allowed.
 */
import { POSSIBLE_SIGNS } from '@/encounters/domain/model/vital-signs.ts';
import { type FieldErrors, refuseErrors } from '@/lib/refusal.ts';
import { presentFields, readFields } from '@/lib/stored-values.ts';
import { parseLocaleDecimal } from '@/lib/values.ts';
import { MEASURED_SIGNS } from './hospitalization-log.ts';
import type { Reading } from './stay-acts.ts';
import { findUnreadableNumbers, type NumberLabels } from './typed-numbers.ts';

export type ReadingForm = ReturnType<typeof createReadingForm>;

/** One reading of an animal's vital signs as it is typed. */
export function createReadingForm(recordedBy = '') {
  // `ReadingForm` is derived from this object, so a field added here becomes part of the type.
  return {
    recordedBy,
    temperatureC: '',
    heartRateBpm: '',
    respiratoryRateRpm: '',
    mucousMembrane: '',
    capillaryRefillSeconds: '',
    intestinalMotility: '',
    hydrationStatus: '',
    appetite: '',
    fecesUrine: '',
    locomotion: '',
    painScore: '',
    notes: '',
  };
}

export const READING_NUMBERS = {
  temperatureC: 'Temperatura °C',
  heartRateBpm: 'FC bpm',
  respiratoryRateRpm: 'FR rpm',
  capillaryRefillSeconds: 'TPC (segundos)',
  painScore: 'Dor (0-10)',
} as const satisfies NumberLabels<ReadingForm>;

/** Stored readings can't be corrected: "379" degrees would stay for good. */
const POSSIBLE_READINGS: Readonly<Record<keyof typeof READING_NUMBERS, readonly [from: number, to: number]>> =
  {
    temperatureC: POSSIBLE_SIGNS.temperature,
    heartRateBpm: POSSIBLE_SIGNS.fc,
    respiratoryRateRpm: POSSIBLE_SIGNS.fr,
    capillaryRefillSeconds: POSSIBLE_SIGNS.tpc,
    painScore: [0, 10],
  };

function findImpossibleSigns(form: ReadingForm): FieldErrors {
  const errors: Record<string, string> = {};
  for (const sign of MEASURED_SIGNS) {
    const [from, to] = POSSIBLE_READINGS[sign];
    // Blank or unreadable text stands in as the lower limit and passes the range check; the
    // unreadable kind is left to `findUnreadableNumbers`. "379" is read as 379, above 50, and
    // refused.
    const measured = parseLocaleDecimal(form[sign]) ?? from;
    if (measured < from || measured > to)
      errors[sign] = `${READING_NUMBERS[sign]}: informe um valor de ${from} a ${to}.`;
  }
  return errors;
}

export function readReading(form: ReadingForm): Reading {
  // Must come before the parsing below, which has no message for a bad number. Where a field has
  // two errors, the later spread wins.
  refuseErrors({
    ...(!form.recordedBy.trim() && { recordedBy: 'Informe quem registrou os sinais vitais.' }),
    ...findImpossibleSigns(form),
    ...findUnreadableNumbers(form, READING_NUMBERS),
  });
  // The numeric fields are taken out so that their typed strings don't reach the result through
  // `texts`.
  const { temperatureC, heartRateBpm, respiratoryRateRpm, capillaryRefillSeconds, painScore, ...texts } =
    form;
  const numbers = { temperatureC, heartRateBpm, respiratoryRateRpm, capillaryRefillSeconds, painScore };
  return { ...texts, ...presentFields(readFields(numbers, MEASURED_SIGNS, parseLocaleDecimal)) };
}
