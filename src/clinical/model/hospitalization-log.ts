/*
 * Turns stored entries of a stay's log (readings, notes and charges) into typed records. Each
 * normalizer spreads the stored object first and writes its checked fields over it, so fields
 * unknown here survive while known ones take the cleaned value. The normalizers share no state;
 * the stay's record runs them over its lists and then passes the results to `withIds`.
 */
import { codeOr, presentFields, readFields, textFields } from '@/lib/stored-values.ts';
import { asPlainObject, parseLocaleDecimal, storedFields } from '@/lib/values.ts';

/** One reading; what was not measured is absent. */
export interface HospitalizationVitalSigns {
  id: string;
  recordedAt: string;
  recordedBy: string;
  temperatureC?: number;
  heartRateBpm?: number;
  respiratoryRateRpm?: number;
  mucousMembrane?: string;
  capillaryRefillSeconds?: number;
  intestinalMotility?: string;
  painScore?: number;
  hydrationStatus?: string;
  appetite?: string;
  fecesUrine?: string;
  locomotion?: string;
  notes?: string;
}

export type HospitalizationNoteCategory = 'shift' | 'evolution' | 'alert' | 'handoff' | 'discharge';

export interface HospitalizationNote {
  id: string;
  occurredAt: string;
  author: string;
  category: HospitalizationNoteCategory;
  text: string;
}

/** What a completed task has to charge to the encounter; at most one a task. */
export interface HospitalizationChargeCapture {
  id: string;
  sourceTaskId: string;
  description: string;
  quantity: number;
  unitPrice: number;
  status: 'captured';
  capturedAt: string;
  createdAt: string;
}

/** What of a reading is a number. */
export const MEASURED_SIGNS = [
  'temperatureC',
  'heartRateBpm',
  'respiratoryRateRpm',
  'capillaryRefillSeconds',
  'painScore',
] as const satisfies readonly (keyof HospitalizationVitalSigns)[];

export function normalizeHospitalizationVitalSigns(value: unknown): HospitalizationVitalSigns {
  const stored = storedFields<HospitalizationVitalSigns>(value);
  // The five measured signs are taken out before the rest is spread, or a raw value that can't be
  // read as a number would stay in the reading. A new numeric sign has to be added here, in
  // `measured` and in `MEASURED_SIGNS`.
  const { temperatureC, heartRateBpm, respiratoryRateRpm, ...rest } = asPlainObject(value);
  const { capillaryRefillSeconds, painScore, ...kept } = rest;
  const measured = { temperatureC, heartRateBpm, respiratoryRateRpm, capillaryRefillSeconds, painScore };
  return {
    ...kept,
    ...presentFields(readFields(measured, MEASURED_SIGNS, parseLocaleDecimal)),
    ...textFields(stored, ['id', 'recordedAt', 'recordedBy']),
  };
}

export function normalizeHospitalizationNote(value: unknown): HospitalizationNote {
  const stored = storedFields<HospitalizationNote>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['id', 'occurredAt', 'author', 'text']),
    category: codeOr(stored.category, 'evolution'),
  };
}

export function normalizeHospitalizationChargeCapture(value: unknown): HospitalizationChargeCapture {
  const stored = storedFields<HospitalizationChargeCapture>(value);
  // Only a missing result of parsing gets the default: a stored quantity of 0 stays 0, while none
  // at all, at a price of 12, charges one for 12. The status is overwritten whatever was stored.
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['id', 'sourceTaskId', 'description', 'capturedAt', 'createdAt']),
    quantity: parseLocaleDecimal(stored.quantity) ?? 1,
    unitPrice: parseLocaleDecimal(stored.unitPrice) ?? 0,
    status: 'captured',
  };
}
