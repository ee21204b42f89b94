import { ADMINISTRATION_ROUTES } from '@/catalog/model/posology.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { convertedNumberOr, listOf, presentFields, textOrAbsent } from '@/lib/stored-values.ts';
import { isFiniteNumber, isNonBlankText, isOneOf, optionalString, storedFields } from '@/lib/values.ts';

export const PRESCRIPTION_SCHEMA_VERSION = 1;

export const PRESCRIPTION_KINDS = ['simples', 'antimicrobiano', 'controlado'] as const;
export type PrescriptionKind = (typeof PRESCRIPTION_KINDS)[number];

export const PRESCRIPTION_KIND_TITLES = {
  simples: 'Receita simples',
  antimicrobiano: 'Receita de antimicrobiano (duas vias)',
  controlado: 'Notificação de receita — medicamento controlado',
} as const satisfies Record<PrescriptionKind, string>;

/** Null: the prescription doesn't expire. */
export const PRESCRIPTION_VALIDITY_DAYS: Readonly<Record<PrescriptionKind, number | null>> = {
  simples: null,
  antimicrobiano: 10,
  controlado: 30,
};

export const PRESCRIPTION_COPIES_BY_KIND: Readonly<Record<PrescriptionKind, number>> = {
  simples: 1,
  antimicrobiano: 2,
  controlado: 2,
};

/** The catalog's own, so that a route picked there is one here. */
export const PRESCRIPTION_ROUTES = ADMINISTRATION_ROUTES;

/** One medicine. All is free text, as the veterinarian wrote it; the rules read numbers out of it. */
export interface PrescriptionItem {
  id: string;
  /** Absent on a drug that was written, not picked from the catalog. */
  catalogItemId?: string;
  drugName: string;
  concentration: string;
  pharmaceuticalForm: string;
  /** What the owner buys: "1 frasco de 50 mL". */
  totalQuantity: string;
  /** Reference dose by weight: "1,1 mg/kg". */
  dose: string;
  /** What is measured and given each time: "10 mL". */
  amountPerAdministration: string;
  /** One of `PRESCRIPTION_ROUTES`. */
  route: string;
  frequency: string;
  duration: string;
  instructions: string;
  /** As the clinic's product says it: "Conservar de 2 °C a 8 °C". */
  storageConditions: string;
}

/**
 * An issued prescription. Prescriber, animal and client are copies from the time of issue: what was handed out
 * must print the same years later.
 */
export interface Prescription {
  id: string;
  schemaVersion: number;
  tenantId: string;
  prescriptionNumber: string;
  kind: PrescriptionKind;
  encounterId?: string;
  veterinarianId: string;
  veterinarianName: string;
  veterinarianCrmv: string;
  animalId?: string;
  animalName: string;
  animalSpecies: string;
  /** The label, not the stored key. */
  animalSex: string;
  animalBreed: string;
  animalCoat: string;
  animalAge: string;
  animalWeightKg?: number;
  clientId: string;
  clientName: string;
  clientAddress: string;
  clientDocument: string;
  items: PrescriptionItem[];
  warnings: string;
  withdrawalPeriod: string;
  issuedAt: string;
  expiresAt?: string;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string;
}

export function isBlankText(value: unknown): boolean {
  return !isNonBlankText(value);
}

export function prescriptionText(value: unknown): string {
  return optionalString(value) ?? '';
}

export function normalizePrescriptionKind(value: unknown): PrescriptionKind {
  return isOneOf(PRESCRIPTION_KINDS, value) ? value : 'simples';
}

export function normalizePrescriptionRoute(value: unknown): string {
  return isOneOf(PRESCRIPTION_ROUTES, value) ? value : 'outra';
}

export function normalizePrescriptionItem(value: unknown): PrescriptionItem {
  const stored = storedFields<PrescriptionItem>(value);
  return {
    id: prescriptionText(stored.id),
    drugName: prescriptionText(stored.drugName),
    concentration: prescriptionText(stored.concentration),
    pharmaceuticalForm: prescriptionText(stored.pharmaceuticalForm),
    totalQuantity: prescriptionText(stored.totalQuantity),
    dose: prescriptionText(stored.dose),
    amountPerAdministration: prescriptionText(stored.amountPerAdministration),
    route: normalizePrescriptionRoute(stored.route),
    frequency: prescriptionText(stored.frequency),
    duration: prescriptionText(stored.duration),
    instructions: prescriptionText(stored.instructions),
    storageConditions: prescriptionText(stored.storageConditions),
    ...presentFields({ catalogItemId: textOrAbsent(stored.catalogItemId) }),
  };
}

export function normalizePrescription(value: unknown): Prescription {
  const stored = storedFields<Prescription>(value);
  const kind = normalizePrescriptionKind(stored.kind);
  return {
    id: prescriptionText(stored.id),
    schemaVersion: convertedNumberOr(stored.schemaVersion, PRESCRIPTION_SCHEMA_VERSION),
    tenantId: prescriptionText(stored.tenantId),
    prescriptionNumber: prescriptionText(stored.prescriptionNumber),
    kind,
    veterinarianId: prescriptionText(stored.veterinarianId),
    veterinarianName: prescriptionText(stored.veterinarianName),
    veterinarianCrmv: prescriptionText(stored.veterinarianCrmv),
    animalName: prescriptionText(stored.animalName),
    animalSpecies: prescriptionText(stored.animalSpecies),
    animalSex: prescriptionText(stored.animalSex),
    animalBreed: prescriptionText(stored.animalBreed),
    animalCoat: prescriptionText(stored.animalCoat),
    animalAge: prescriptionText(stored.animalAge),
    clientId: prescriptionText(stored.clientId),
    clientName: prescriptionText(stored.clientName),
    clientAddress: prescriptionText(stored.clientAddress),
    clientDocument: prescriptionText(stored.clientDocument),
    items: listOf(stored.items, normalizePrescriptionItem),
    warnings: prescriptionText(stored.warnings),
    withdrawalPeriod: prescriptionText(stored.withdrawalPeriod),
    issuedAt: prescriptionText(stored.issuedAt),
    createdAt: prescriptionText(stored.createdAt),
    updatedAt: prescriptionText(stored.updatedAt),
    ...presentFields({
      encounterId: textOrAbsent(stored.encounterId),
      animalId: textOrAbsent(stored.animalId),
      animalWeightKg: isFiniteNumber(stored.animalWeightKg) ? stored.animalWeightKg : undefined,
      expiresAt: resolvePrescriptionExpiresAt(kind, stored.expiresAt),
      deletedAt: textOrAbsent(stored.deletedAt),
    }),
  };
}

export function resolvePrescriptionExpiresAt(kind: PrescriptionKind, stored: unknown): string | undefined {
  return PRESCRIPTION_VALIDITY_DAYS[kind] === null ? undefined : prescriptionText(stored) || undefined;
}

/** Counts local calendar days: the prescription ends at the hour it was issued, also after a clock change. */
export function computePrescriptionExpiry(kind: PrescriptionKind, issuedAt: string): string | undefined {
  const expiry = new Date(issuedAt);
  if (Number.isNaN(expiry.getTime())) throw new Error('issuedAt inválido ao calcular validade da receita');
  const days = PRESCRIPTION_VALIDITY_DAYS[kind];
  if (days === null) return undefined;
  expiry.setDate(expiry.getDate() + days);
  return expiry.toISOString();
}

export function compareByIssuedAtDesc(a: Prescription, b: Prescription): number {
  return compareCodeUnits(b.issuedAt, a.issuedAt);
}
