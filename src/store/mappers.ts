/*
 * Pairs, for each kind of record, the way into a stored row with the way back. Entries made by
 * `storedAsIs` write a shallow copy and wrap their reader in `keepStamps`; the others spell out
 * both ways, mostly because a row needs a field filled in, dropped or reshaped, and pass their
 * reader on without that wrapping. Where no reader exists, `asWritten` copies the row unchecked,
 * and small helpers add the fields it may lack.
 */
import type { AuditEvent } from '@/audit/model/event.ts';
import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import { normalizeInventoryMovement } from '@/catalog/model/movements.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { normalizeVaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import {
  type EncounterItem,
  normalizeEncounterItem,
  toEncounterItemRow,
} from '@/encounters/domain/model/item.ts';
import { type Charge, normalizeCharge } from '@/finance/model/charge.ts';
import { normalizePayableTitle, type PayableTitle } from '@/finance/model/payable-title.ts';
import { normalizePayment } from '@/finance/model/receivables.ts';
import { normalizeUser, toStoredUser, type User } from '@/identity/model/user.ts';
import { storedFields } from '@/lib/values.ts';
import { type Animal, normalizeAnimal } from '@/patients/model/animal.ts';
import { toAnimalPhotoRow } from '@/patients/model/animal-photo.ts';
import { normalizeClient } from '@/patients/model/client.ts';
import { normalizePurchaseOrder } from '@/purchasing/model/order-reader.ts';
import { normalizeSupplier } from '@/purchasing/model/supplier.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import { keepStamps } from '@/sync/model/version-stamps.ts';
import type { UserRow } from './rows.ts';

/** Turns records into rows and back. Both ways give a new object and never fail, whatever a row holds. */
export interface EntityMapper<Entity, Row = Entity> {
  toRow(entity: Entity): Row;
  /** Takes rows of any age, and records as the server sends them. */
  toEntity(row: unknown): Entity;
}

/** For records that are stored as they are; `toEntity` reads what older versions left. */
export function storedAsIs<Entity extends object>(
  toEntity: (row: unknown) => Entity = asWritten,
): EntityMapper<Entity> {
  // The copy is shallow: nested objects and arrays are still shared between the record and its
  // row.
  return { toRow: (entity) => ({ ...entity }), toEntity: keepStamps(toEntity) };
}

export const clientMapper = storedAsIs(normalizeClient);

export const animalMapper: EntityMapper<Animal> = {
  // Photos have a row shape of their own. A record without one gets null, so the field is there in
  // every row written here.
  toRow: (animal) => ({ ...animal, photo: animal.photo ? toAnimalPhotoRow(animal.photo) : null }),
  toEntity: normalizeAnimal,
};

export const encounterMapper = storedAsIs(normalizeEncounter);

export const encounterItemMapper: EntityMapper<EncounterItem> = {
  toRow: toEncounterItemRow,
  toEntity: normalizeEncounterItem,
};

export const vaccineRecordMapper = storedAsIs(normalizeVaccineRecord);

/**
 * Normalized on writing too, so a charge built with gaps is stored in the same form in which it
 * would be read.
 */
export const chargeMapper: EntityMapper<Charge> = { toRow: normalizeCharge, toEntity: normalizeCharge };

export const paymentMapper = storedAsIs(normalizePayment);

export const payableTitleMapper: EntityMapper<PayableTitle> = {
  // A title with `dueAt` alone is stored with the same value in `dueDate`; one that has both keeps
  // its own `dueDate`.
  toRow: (title) => ({ ...title, dueDate: title.dueDate ?? title.dueAt }),
  toEntity: normalizePayableTitle,
};

export const productMapper = storedAsIs(normalizeProduct);

export const purchaseOrderMapper = storedAsIs(normalizePurchaseOrder);

export const inventoryMovementMapper: EntityMapper<InventoryMovement> = {
  // A movement whose `deletedAt` is null or empty gives a row without that key, instead of one
  // holding an empty mark.
  toRow: ({ deletedAt, ...movement }) => (deletedAt ? { ...movement, deletedAt } : movement),
  toEntity: normalizeInventoryMovement,
};

export const supplierMapper = storedAsIs(normalizeSupplier);

export const serviceRecordMapper: EntityMapper<ServiceRecord> = {
  toRow: withWorkflowGrid,
  toEntity: (row) => withWorkflowGrid(asWritten(row)),
};

/**
 * No reader to infer the type from, hence the explicit `Exam`; rows are read by `asWritten`.
 */
export const examMapper = storedAsIs<Exam>();

export const auditEventMapper = storedAsIs<AuditEvent>();

export const syncRecordMapper: EntityMapper<SyncRecord> = {
  toRow: withLookupFields,
  toEntity: (row) => withLookupFields(asWritten(row)),
};

export const userMapper: EntityMapper<User, UserRow> = {
  toRow: toStoredUser,
  toEntity: (row) => normalizeUser(asWritten(row)),
};

/** For records that never needed a closer reading: a row is what some version of this system wrote. */
export function asWritten<Entity>(row: unknown): Entity {
  // The cast promises a type that nothing here checks: a field may be missing or hold something
  // else.
  return { ...storedFields<Entity>(row) } as Entity;
}

function withWorkflowGrid(service: ServiceRecord): ServiceRecord {
  return { ...service, workflowGrid: service.workflowGrid ?? 'default' };
}

/** Whoever records a sync state names only the entity; the queries go by these fields as well. */
function withLookupFields(record: SyncRecord): SyncRecord {
  const { entityName, entityId } = record;
  // Values already present win, so filling a row twice changes nothing. A record of entity
  // "clients", id "c1" and local revision 3 gets the key "clients:c1:3"; without a revision,
  // `updatedAt` takes its place.
  return {
    ...record,
    aggregateType: record.aggregateType ?? entityName,
    aggregateId: record.aggregateId ?? entityId,
    operationId: record.operationId ?? record.id,
    idempotencyKey:
      record.idempotencyKey ?? `${entityName}:${entityId}:${record.localRevision ?? record.updatedAt}`,
    status: record.status ?? record.syncStatus,
  };
}
