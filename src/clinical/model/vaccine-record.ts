import { convertedNumberOr, textFields } from '@/lib/stored-values.ts';
import { asPlainObject, optionalString, parseLocaleDecimal, pickFields, storedFields } from '@/lib/values.ts';
import {
  layChangesOver,
  listChangedParts,
  type RecordParts,
  WHOLE_FIELDS,
} from '@/sync/model/record-parts.ts';

export const VACCINE_RECORD_SCHEMA_VERSION = 1;

export const VACCINATION_PARTS: RecordParts = { ...WHOLE_FIELDS, texts: ['notes'] };

/** One application of a vaccine to one animal. Its dates are instants at local noon of the chosen day. */
export interface VaccineRecord {
  id: string;
  schemaVersion: number;
  animalId: string;
  animalName: string;
  /** Null for an application registered on its own. */
  encounterId: string | null;
  vaccineName: string;
  manufacturer: string;
  /** The lot. */
  batchNumber: string;
  doseMl: number | null;
  /** One of `VACCINE_ROUTES`, or the route that the product names. */
  route: string;
  appliedAt: string;
  nextBoosterAt: string | null;
  responsibleUserId: string;
  responsibleName: string;
  notes: string;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string | null;
  /** Deleted because its visit or line went, not for its own sake: it comes back with them. */
  wentWithVisit?: boolean;
  /** The record of the animal that was chosen by mistake, as it said when this one took its place. */
  replaced?: Pick<VaccineRecord, 'id' | (typeof TYPED)[number]>;
}

/** What people correct in the history, whichever animal it is. */
const TYPED = [
  ...(['vaccineName', 'manufacturer', 'batchNumber', 'doseMl', 'route'] as const),
  ...(['appliedAt', 'nextBoosterAt', 'responsibleName', 'notes'] as const),
];

/** What was typed for the animal that was chosen by mistake, a lot say, is true of the one in its place. */
export function passVaccination(
  mistaken: VaccineRecord,
  id: string,
  animal: { readonly id: string; readonly name: string },
): VaccineRecord {
  return {
    ...{ ...mistaken, id, animalId: animal.id, animalName: animal.name },
    ...{ replaced: describeReplaced(mistaken), deletedAt: null, wentWithVisit: false },
  };
}

/** With what somebody corrected in the other animal's history, not knowing that it was the wrong one. */
export function followReplaced(record: VaccineRecord, mistaken: VaccineRecord): VaccineRecord {
  const { replaced } = record;
  const corrected = describeReplaced(mistaken);
  if (replaced?.id !== mistaken.id || listChangedParts(replaced, corrected, WHOLE_FIELDS).length === 0)
    return record;
  const edit = { opened: { ...record, ...replaced }, typed: { ...record, ...corrected } };
  const followed = layChangesOver(record, edit, { ...WHOLE_FIELDS, joinedTexts: ['notes'] });
  return { ...followed, replaced: corrected };
}

function describeReplaced(record: VaccineRecord): NonNullable<VaccineRecord['replaced']> {
  return pickFields(record, ['id', ...TYPED]);
}

/**
 * The server sends a deletion as little more than the record's id: what is missing reads as empty. Fields
 * that only a newer version knows are carried along.
 */
export function normalizeVaccineRecord(value: unknown): VaccineRecord {
  const stored = storedFields<VaccineRecord>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['animalId', 'animalName', 'vaccineName', 'manufacturer', 'batchNumber', 'route']),
    ...textFields(stored, ['appliedAt', 'responsibleUserId', 'responsibleName', 'notes']),
    ...textFields(stored, ['createdAt', 'updatedAt']),
    id: optionalString(stored.id) ?? '',
    schemaVersion: convertedNumberOr(stored.schemaVersion, VACCINE_RECORD_SCHEMA_VERSION),
    encounterId: optionalString(stored.encounterId),
    doseMl: parseLocaleDecimal(stored.doseMl),
    nextBoosterAt: optionalString(stored.nextBoosterAt),
  };
}
