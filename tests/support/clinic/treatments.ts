/*
 * Carries out a clinical case on one animal and writes down its effects. Services and exams become
 * plain billing lines, while each product is also taken from stock, which leaves a movement and,
 * for a vaccine, a vaccination record. All rows carry the encounter's opening time. The rows are
 * appended to the clinic's shared lists, and the billing lines are returned as well so that the
 * caller can add them up.
 */
import { createEmptyInventoryMovement } from '@/catalog/model/movements.ts';
import { VACCINE_RECORD_SCHEMA_VERSION } from '@/clinical/model/vaccine-record.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { anEncounterItem } from '../records.ts';
import { type StockedProduct, takeFromStock } from './catalog.ts';
import type { ClinicalCase } from './clinical-cases.ts';
import type { ClinicAtWork } from './rows.ts';

/**
 * A fixed 365 days, without regard to leap years: a vaccine given on 10 January 2024 is due again
 * on 9 January 2025.
 */
const YEAR = 365 * 86_400_000;

/** Does for one animal what the case asks, with the products it takes; gives the lines to bill. */
export function treatAnimal(
  clinic: ClinicAtWork,
  encounter: Encounter,
  animal: Animal,
  clinicalCase: ClinicalCase,
): EncounterItem[] {
  const { random, catalog, rows } = clinic;
  // The lines follow the catalog's order, not that of the case. A code found in neither list
  // yields no line.
  const services = [...catalog.services, ...catalog.exams].filter(({ code }) =>
    clinicalCase.services.includes(code),
  );
  // The case's first product is always used and costs no draw; each further one is used in about a
  // third of the treatments.
  const productNames = clinicalCase.products.filter((_, index) => index === 0 || random.chance(0.35));
  // Only exams have a `type` field in the catalog, and that is how the two merged lists are told
  // apart again.
  const lines: Partial<EncounterItem>[] = [
    ...services.map((service) => ({
      type: 'type' in service ? ('exam' as const) : ('service' as const),
      catalogItemId: service.id,
      catalogItemName: service.name,
      catalogItemCode: service.code,
      unitPrice: service.salePrice,
    })),
    ...productNames.map((name) => {
      // Several products may share a name, and one of them is picked. The case has to name
      // products that the catalog holds, or there is nothing to pick from.
      const product = random.pick(catalog.products.filter((candidate) => candidate.name === name));
      return useProduct(clinic, encounter, animal, product);
    }),
  ];
  // The line comes first in the spread, so its ids and times can't override those set here.
  // `totalPrice` isn't given and is left to `anEncounterItem`.
  const items = lines.map((line) =>
    anEncounterItem({
      ...line,
      id: random.id('enc_item'),
      encounterId: encounter.id,
      animalId: animal.id,
      createdAt: encounter.openedAt,
      updatedAt: encounter.openedAt,
    }),
  );
  rows.encounterItems.push(...items);
  return items;
}

function useProduct(
  { random, rows }: ClinicAtWork,
  encounter: Encounter,
  animal: Animal,
  product: StockedProduct,
): Partial<EncounterItem> {
  const time = encounter.openedAt;
  const isVaccine = product.form === 'vacina';
  const quantity = isVaccine ? 1 : random.between(1, 3);
  // The whole quantity comes from one batch. Its number goes into the movement, the vaccination
  // record and the billing line, so the three agree on where the product came from.
  const batchNumber = takeFromStock(product, time, quantity);
  rows.inventoryMovements.push({
    ...createEmptyInventoryMovement(),
    id: random.id('mov'),
    productId: product.id,
    productName: product.name,
    batchNumber,
    quantity,
    movementType: 'OUT',
    sourceType: 'encounter',
    sourceId: encounter.id,
    encounterId: encounter.id,
    unitCost: product.baseCost,
    syncStatus: 'synced',
    occurredAt: time,
    createdAt: time,
    updatedAt: time,
  });
  if (isVaccine) {
    rows.vaccineRecords.push({
      id: random.id('vaccine'),
      schemaVersion: VACCINE_RECORD_SCHEMA_VERSION,
      animalId: animal.id,
      animalName: animal.name,
      encounterId: encounter.id,
      vaccineName: product.name,
      manufacturer: product.manufacturer,
      batchNumber,
      doseMl: 1,
      route: 'IM — Intramuscular',
      appliedAt: time,
      nextBoosterAt: new Date(Date.parse(time) + YEAR).toISOString(),
      responsibleUserId: encounter.responsibleUserId,
      responsibleName: '',
      notes: '',
      createdAt: time,
      updatedAt: time,
    });
  }
  // Applied, consumed and allocated quantities all equal the quantity moved out above; a change to
  // one has to reach the others. The cost is likewise the movement's unit cost.
  return {
    type: 'product',
    catalogItemId: product.id,
    catalogItemName: product.name,
    catalogItemCode: product.code,
    quantity,
    unitPrice: product.salePrice,
    referenceCost: product.baseCost,
    inventoryAppliedQuantity: quantity,
    inventoryConsumedQuantity: quantity,
    inventoryBatchAllocations: [{ batchNumber, quantity }],
    inventoryAppliedAt: time,
    inventoryConsumedAt: time,
  };
}
