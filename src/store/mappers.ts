import type { AuditEvent } from '@/audit/model/event.ts';
import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import { normalizeInventoryMovement } from '@/catalog/model/movements.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import type { InventoryMovement, Product } from '@/catalog/model/types.ts';
import { normalizeVaccineRecord, type VaccineRecord } from '@/clinical/model/vaccine.ts';
import { type Charge, normalizeCharge } from '@/encounters/domain/model/charge.ts';
import { type Encounter, normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import {
  type EncounterItem,
  normalizeEncounterItem,
  toEncounterItemRow,
} from '@/encounters/domain/model/item.ts';
import { normalizePayableTitle, type PayableTitle } from '@/finance/model/payable-title.ts';
import { normalizePayment, type Payment } from '@/finance/model/receivables.ts';
import { normalizeUser, toStoredUser, type User } from '@/identity/model/user.ts';
import { storedFields } from '@/lib/values.ts';
import { type Animal, normalizeAnimal, toAnimalPhotoRow } from '@/patients/model/animal.ts';
import { type Client, normalizeClient } from '@/patients/model/client.ts';
import { normalizePurchaseOrder, type PurchaseOrder } from '@/purchasing/model/order.ts';
import type { Supplier } from '@/purchasing/model/supplier.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import type { UserRow } from './rows.ts';

/** Turns records into rows and back. Both ways give a new object and never fail, whatever a row holds. */
export interface EntityMapper<Entity, Row = Entity> {
  toRow(entity: Entity): Row;
  /** Takes rows of any age, and records as the server sends them. */
  toEntity(row: unknown): Entity;
}

export const clientMapper: EntityMapper<Client> = { toRow: copy, toEntity: normalizeClient };

export const animalMapper: EntityMapper<Animal> = {
  toRow: (animal) => ({ ...animal, photo: animal.photo ? toAnimalPhotoRow(animal.photo) : null }),
  toEntity: normalizeAnimal,
};

export const encounterMapper: EntityMapper<Encounter> = { toRow: copy, toEntity: normalizeEncounter };

export const encounterItemMapper: EntityMapper<EncounterItem> = {
  toRow: toEncounterItemRow,
  toEntity: normalizeEncounterItem,
};

export const vaccineRecordMapper: EntityMapper<VaccineRecord> = {
  toRow: copy,
  toEntity: normalizeVaccineRecord,
};

export const chargeMapper: EntityMapper<Charge> = { toRow: normalizeCharge, toEntity: normalizeCharge };

export const paymentMapper: EntityMapper<Payment> = { toRow: copy, toEntity: normalizePayment };

export const payableTitleMapper: EntityMapper<PayableTitle> = {
  toRow: (title) => ({ ...title, dueDate: title.dueDate ?? title.dueAt }),
  toEntity: normalizePayableTitle,
};

export const productMapper: EntityMapper<Product> = { toRow: copy, toEntity: normalizeProduct };

export const purchaseOrderMapper: EntityMapper<PurchaseOrder> = {
  toRow: copy,
  toEntity: normalizePurchaseOrder,
};

export const inventoryMovementMapper: EntityMapper<InventoryMovement> = {
  toRow: ({ deletedAt, ...movement }) => (deletedAt ? { ...movement, deletedAt } : movement),
  toEntity: normalizeInventoryMovement,
};

export const supplierMapper: EntityMapper<Supplier> = { toRow: copy, toEntity: copyStored };

export const serviceRecordMapper: EntityMapper<ServiceRecord> = {
  toRow: withWorkflowGrid,
  toEntity: (row) => withWorkflowGrid(copyStored(row)),
};

export const examMapper: EntityMapper<Exam> = { toRow: copy, toEntity: copyStored };

export const auditEventMapper: EntityMapper<AuditEvent> = { toRow: copy, toEntity: copyStored };

export const syncRecordMapper: EntityMapper<SyncRecord> = {
  toRow: withLookupFields,
  toEntity: (row) => withLookupFields(copyStored(row)),
};

export const userMapper: EntityMapper<User, UserRow> = {
  toRow: toStoredUser,
  toEntity: (row) => normalizeUser(copyStored(row)),
};

function copy<Entity extends object>(entity: Entity): Entity {
  return { ...entity };
}

/** For records that need no reading: a row is what some version of this system wrote. */
function copyStored<Entity>(row: unknown): Entity {
  return { ...storedFields<Entity>(row) } as Entity;
}

function withWorkflowGrid(service: ServiceRecord): ServiceRecord {
  return { ...service, workflowGrid: service.workflowGrid ?? 'default' };
}

/** Whoever records a sync state names only the entity; the queries go by these fields as well. */
function withLookupFields(record: SyncRecord): SyncRecord {
  const { entityName, entityId } = record;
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
