/*
 * Describes the sectors of a clinic and the beds in them, gives a starting set of both, checks
 * what is typed and reads back what was stored. The list readers clean each entry with the reader
 * of a single one, drop those that can't be identified or placed, and fall back to the defaults if
 * none is left. A bed belongs to its ward only through `wardId`.
 */
import { codeOr, readRecords, textFields } from '@/lib/stored-values.ts';
import { asPlainObject, storedFields } from '@/lib/values.ts';

export const WARDS_KEY = 'internacao:wards:v1';
export const BEDS_KEY = 'internacao:beds:v1';

/**
 * `WardType` is drawn from this list and the labels are keyed by it, so a type added here doesn't
 * compile until it has a label.
 */
export const WARD_TYPES = [
  'hospital',
  'icu',
  'isolation',
  'post_surgical',
  'reproduction',
  'paddock',
  'boarding',
] as const;
export type WardType = (typeof WARD_TYPES)[number];

/** A sector of the clinic. */
export interface Ward {
  id: string;
  name: string;
  type: WardType;
}

type BedStatus = 'available' | 'occupied' | 'cleaning';

/** A stall, box or place in a paddock. */
export interface Bed {
  id: string;
  wardId: string;
  label: string;
  /** Changes only on the copy that a stay keeps; whether a bed is free, `isBedOccupied` says. */
  status: BedStatus;
}

export const WARD_TYPE_LABELS: Record<WardType, string> = {
  hospital: 'Hospital / Internação',
  icu: 'UTI / Monitoramento intensivo',
  isolation: 'Isolamento',
  post_surgical: 'Pós-operatório',
  reproduction: 'Reprodução',
  paddock: 'Piquete / Externo',
  boarding: 'Hotelaria',
};

/**
 * One ward for each type except boarding. The default beds refer to these ids, so an id changed
 * here has to change there too.
 */
export const DEFAULT_WARDS: readonly Readonly<Ward>[] = [
  { id: 'ward_hospital', name: 'Hospital / Internação', type: 'hospital' },
  { id: 'ward_uti', name: 'UTI / Monitoramento Intensivo', type: 'icu' },
  { id: 'ward_isolamento', name: 'Isolamento', type: 'isolation' },
  { id: 'ward_pos_operatorio', name: 'Pós-operatório', type: 'post_surgical' },
  { id: 'ward_reproducao', name: 'Reprodução', type: 'reproduction' },
  { id: 'ward_piquete', name: 'Piquete / Externo', type: 'paddock' },
];

export const DEFAULT_BEDS: readonly Readonly<Bed>[] = [
  { id: 'bed_hospital_01', wardId: 'ward_hospital', label: 'Baia H-01', status: 'available' },
  { id: 'bed_hospital_02', wardId: 'ward_hospital', label: 'Baia H-02', status: 'available' },
  { id: 'bed_uti_01', wardId: 'ward_uti', label: 'UTI-01', status: 'available' },
  { id: 'bed_isolamento_01', wardId: 'ward_isolamento', label: 'ISO-01', status: 'available' },
  { id: 'bed_pos_01', wardId: 'ward_pos_operatorio', label: 'PO-01', status: 'available' },
  { id: 'bed_reproducao_01', wardId: 'ward_reproducao', label: 'REP-01', status: 'available' },
  { id: 'bed_piquete_01', wardId: 'ward_piquete', label: 'Piquete 01', status: 'available' },
];

/**
 * `normalizeWard` gives `codeOr` no list of types to check against, so a code without a label may
 * get here; it reads as empty text instead of undefined.
 */
export function wardTypeLabel(type: WardType): string {
  return WARD_TYPE_LABELS[type] ?? '';
}

export function validateWard(ward: Pick<Ward, 'name'>): string | null {
  return ward.name.trim() === '' ? 'Nome do setor obrigatório.' : null;
}

/**
 * Returns the first problem found, or null. The ward is compared exactly as given: spaces around
 * an id that exists make it unknown.
 */
export function validateBed(bed: Pick<Bed, 'label' | 'wardId'>, wards: readonly Ward[]): string | null {
  if (bed.label.trim() === '') return 'Identificação da baia/leito obrigatória.';
  if (bed.wardId.trim() === '') return 'Setor da baia obrigatório.';
  return wards.some((ward) => ward.id === bed.wardId) ? null : 'Setor informado não existe.';
}

/** The stored wards; the defaults stand in while the clinic has none. */
export function normalizeWardList(value: unknown): Ward[] {
  const wards = readRecords(value, normalizeWard).filter(({ id, name }) => id !== '' && name !== '');
  // Copies, so that a caller who edits the list doesn't change the shared defaults. A single
  // usable stored ward is enough to keep all of them out.
  return wards.length > 0 ? wards : DEFAULT_WARDS.map((ward) => ({ ...ward }));
}

export function normalizeBedList(value: unknown): Bed[] {
  // A bed without a label is kept, but one without a ward is dropped. Whether that ward exists
  // isn't checked here, only in `validateBed`.
  const beds = readRecords(value, normalizeBed).filter(({ id, wardId }) => id !== '' && wardId !== '');
  return beds.length > 0 ? beds : DEFAULT_BEDS.map((bed) => ({ ...bed }));
}

export function normalizeWard(value: unknown): Ward {
  const stored = storedFields<Ward>(value);
  // The order matters: fields that aren't known here are carried along first, then the cleaned
  // ones replace their raw values.
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['id', 'name']),
    type: codeOr(stored.type, 'hospital'),
  };
}

export function normalizeBed(value: unknown): Bed {
  const stored = storedFields<Bed>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['id', 'wardId', 'label']),
    status: codeOr(stored.status, 'available'),
  };
}
