import { refuseErrors } from '@/lib/refusal.ts';
import { presentFields, readFields } from '@/lib/stored-values.ts';
import { parseLocaleDecimal } from '@/lib/values.ts';
import { MEASURED_SIGNS } from './hospitalization-log.ts';
import type { Reading } from './stay-acts.ts';
import { findUnreadableNumbers, type NumberLabels } from './typed-numbers.ts';

export type ReadingForm = ReturnType<typeof createReadingForm>;

/** One reading of an animal's vital signs as it is typed. */
export function createReadingForm(recordedBy = '') {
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

export function readReading(form: ReadingForm): Reading {
  refuseErrors({
    ...(!form.recordedBy.trim() && { recordedBy: 'Informe quem registrou os sinais vitais.' }),
    ...findUnreadableNumbers(form, READING_NUMBERS),
  });
  const { temperatureC, heartRateBpm, respiratoryRateRpm, capillaryRefillSeconds, painScore, ...texts } =
    form;
  const numbers = { temperatureC, heartRateBpm, respiratoryRateRpm, capillaryRefillSeconds, painScore };
  return { ...texts, ...presentFields(readFields(numbers, MEASURED_SIGNS, parseLocaleDecimal)) };
}
