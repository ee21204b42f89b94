import type { Posology } from '@/catalog/model/product-record.ts';
import {
  computePrescriptionExpiry,
  normalizePrescriptionItem,
  PRESCRIPTION_SCHEMA_VERSION,
  type Prescription,
  type PrescriptionItem,
  type PrescriptionKind,
} from '@/encounters/domain/model/prescription.ts';
import { localDateOf } from '@/lib/dates.ts';
import { joinPresent } from '@/lib/formats.ts';
import { createId } from '@/lib/ids.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { isFiniteNumber } from '@/lib/values.ts';
import { ANIMAL_SEX_LABELS, type Animal } from '@/patients/model/animal.ts';
import type { Client } from '@/patients/model/client.ts';
import { formatAnimalAge } from './animal-age.ts';
import { computeDoseVolumeMl } from './prescription-numbers.ts';

/** A prescription as it is typed; animal, owner and prescriber come from their own records. */
export interface PrescriptionForm {
  kind: PrescriptionKind;
  animalId: string;
  items: readonly PrescribedMedicine[];
  warnings: string;
  /** Between the last administration and slaughter, consumption or competition. */
  withdrawalPeriod: string;
  /** One more copy is printed for the clinic. */
  fileCopy: boolean;
}

export interface PrescribedMedicine extends PrescriptionItem {
  /** The registered dose that it was begun from, and is compared with. */
  posology: Posology | null;
  /** Until somebody chooses one, the route is that of most medicines. */
  isRouteChosen: boolean;
  /** The product's own, where the registered dose names none. */
  productRoute?: string;
  /** The product, or else the name, that dose and times were written for, also while another name is being typed. */
  writtenFor?: string;
  /** The line as it stood for the product before this one. */
  replaced?: PrescribedMedicine;
  /** What is given at a time follows dose, concentration and weight until somebody types it. */
  isAmountComputed: boolean;
}

export function createPrescriptionForm(animalId = ''): PrescriptionForm {
  const items = [createEmptyPrescriptionItem()];
  return { kind: 'simples', animalId, items, warnings: '', withdrawalPeriod: '', fileCopy: false };
}

export function createEmptyPrescriptionItem(): PrescribedMedicine {
  const id = createId('rxitem');
  return {
    ...normalizePrescriptionItem({ id, route: 'oral' }),
    posology: null,
    isRouteChosen: false,
    isAmountComputed: false,
  };
}

export function amountOf(medicine: PrescribedMedicine, animal: Pick<Animal, 'weightKg'> | undefined): string {
  const { isAmountComputed, amountPerAdministration, dose, concentration } = medicine;
  if (!isAmountComputed) return amountPerAdministration;
  return computeDoseVolumeMl(dose, concentration, animal?.weightKg)?.label ?? '';
}

const NOT_SWALLOWED =
  /injet|ampola|topic|pomada|creme|spray|colirio|oftalm|otolog|intraven|intramusc|subcut|\b(iv|im|sc)\b/;

/** Another one where the medicine says that it isn't swallowed, and nobody has said how it is given. */
export function routeOf(medicine: PrescribedMedicine): string {
  const { route, isRouteChosen, drugName, pharmaceuticalForm, totalQuantity, instructions } = medicine;
  if (isRouteChosen || route !== 'oral') return route;
  const words = foldSearchText([drugName, pharmaceuticalForm, totalQuantity, instructions].join(' '));
  return NOT_SWALLOWED.test(words) ? 'outra' : route;
}

export interface PrescriptionSource {
  form: PrescriptionForm;
  encounterId: string;
  veterinarian: { id: string; fullName: string; crmv: string };
  animal: Animal;
  client: Client;
}

/** What will be handed out, but for its number. */
export function writePrescription(source: PrescriptionSource, issuedAt: string): Prescription {
  const { form, encounterId, veterinarian, animal, client } = source;
  const { kind, items, warnings, withdrawalPeriod } = form;
  const expiresAt = computePrescriptionExpiry(kind, issuedAt);
  return {
    id: createId('presc'),
    schemaVersion: PRESCRIPTION_SCHEMA_VERSION,
    tenantId: 'tenant-default',
    prescriptionNumber: '',
    kind,
    encounterId,
    veterinarianId: veterinarian.id,
    veterinarianName: veterinarian.fullName,
    veterinarianCrmv: veterinarian.crmv,
    animalId: animal.id,
    animalName: animal.name,
    animalSpecies: animal.species,
    // On a prescription a stallion is "Macho", unlike on the screens of a horse practice.
    animalSex: ANIMAL_SEX_LABELS[animal.sex],
    animalBreed: animal.breed,
    animalCoat: animal.coat,
    animalAge: formatAnimalAge(animal.birthDate, localDateOf(issuedAt)),
    ...(isFiniteNumber(animal.weightKg) && { animalWeightKg: animal.weightKg }),
    clientId: client.id,
    clientName: client.name,
    clientAddress: formatClientAddressLine(client),
    clientDocument: client.document,
    items: items.map((medicine) => ({
      ...normalizePrescriptionItem(medicine),
      route: routeOf(medicine),
      amountPerAdministration: amountOf(medicine, animal),
    })),
    warnings,
    withdrawalPeriod,
    issuedAt,
    ...(expiresAt && { expiresAt }),
    createdAt: issuedAt,
    updatedAt: issuedAt,
  };
}

/** "Estrada do Sol, 12 — Centro — Campinas/SP" */
export function formatClientAddressLine({ street, streetNumber, district, city, stateCode }: Client): string {
  const parts = [joinPresent([street, streetNumber], ', '), district, joinPresent([city, stateCode], '/')];
  return joinPresent(parts, ' — ');
}
