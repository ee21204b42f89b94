/*
 * Makes ledger entries of stock movements, either blank ones to fill in or ones read from storage,
 * and tells whether a value belongs to the vocabulary of types, sources and reasons. Reading never
 * refuses an entry for an odd field: an unknown word or missing value gets a default, and optional
 * fields that hold nothing are left out. The same lists serve the checks and the reading, so a
 * word added to the vocabulary is accepted by both.
 */
import {
  convertedNumberOr,
  nonBlankOrAbsent,
  numberOr,
  oneOfOr,
  oneOfOrAbsent,
  presentFields,
  textOr,
  textOrAbsent,
} from '@/lib/stored-values.ts';
import { isOneOf, storedFields } from '@/lib/values.ts';
import { RECORD_SYNC_STATUSES } from '@/sync/model/record-sync-status.ts';
import { roundQuantity } from './quantity.ts';
import type { InventoryMovement } from './stock-types.ts';
import {
  INVENTORY_MOVEMENT_SOURCES,
  INVENTORY_MOVEMENT_TYPES,
  type InventoryMovementSource,
  type InventoryMovementType,
  MOVEMENT_REASON_CODES,
  type WriteOffReason,
} from './stock-vocabulary.ts';

export const INVENTORY_MOVEMENT_SCHEMA_VERSION = 1;

export function isInventoryMovementType(value: unknown): value is InventoryMovementType {
  return isOneOf(INVENTORY_MOVEMENT_TYPES, value);
}

export function isInventoryMovementSource(value: unknown): value is InventoryMovementSource {
  return isOneOf(INVENTORY_MOVEMENT_SOURCES, value);
}

export function isWriteOffReason(value: unknown): value is WriteOffReason {
  return isOneOf(MOVEMENT_REASON_CODES, value);
}

/**
 * A blank entry waits to be sent ("pending_create"), whereas a stored one without a status is
 * taken as "synced". The ids and the `idempotencyKey` are empty, so the caller has to fill them
 * in.
 */
export function createEmptyInventoryMovement(): InventoryMovement {
  // One reading of the clock serves all three times, so they are equal in a new entry.
  const now = new Date().toISOString();
  return {
    id: '',
    schemaVersion: INVENTORY_MOVEMENT_SCHEMA_VERSION,
    productId: '',
    productName: '',
    batchNumber: '',
    quantity: 0,
    movementType: 'ADJUSTMENT',
    sourceType: 'manual_adjustment',
    sourceId: '',
    sourceItemId: '',
    sourceDocumentId: '',
    documentoEntradaId: '',
    aggregateId: '',
    correlationId: '',
    encounterId: '',
    unitCost: 0,
    note: '',
    idempotencyKey: '',
    syncStatus: 'pending_create',
    occurredAt: now,
    createdAt: now,
    updatedAt: now,
  };
}

/**
 * Accepts any value, also entries that lack newer fields. Calling it again on its own result
 * changes no default that was already filled in.
 */
export function normalizeInventoryMovement(value: unknown): InventoryMovement {
  const stored = storedFields<InventoryMovement>(value);
  // Stands in for missing times, so an entry stored without them gets other times at each reading.
  const now = new Date().toISOString();
  const sourceId = textOr(stored.sourceId);
  // The document falls back to the source, and below, `documentoEntradaId` and `aggregateId` fall
  // back to the document. With only `sourceId` "doc-1" stored, all four hold "doc-1".
  const sourceDocumentId = textOr(stored.sourceDocumentId) || sourceId;
  // The optional fields come last, through `presentFields`, so that one without a value is no key
  // at all. `isFree` is kept only as true: a stored false is the same as none.
  return {
    id: textOr(stored.id),
    schemaVersion: convertedNumberOr(stored.schemaVersion, INVENTORY_MOVEMENT_SCHEMA_VERSION),
    productId: textOr(stored.productId),
    productName: textOr(stored.productName),
    batchNumber: textOr(stored.batchNumber),
    quantity: roundQuantity(numberOr(stored.quantity, 0)),
    movementType: oneOfOr(INVENTORY_MOVEMENT_TYPES, stored.movementType, 'ADJUSTMENT'),
    sourceType: oneOfOr(INVENTORY_MOVEMENT_SOURCES, stored.sourceType, 'manual_adjustment'),
    sourceId,
    sourceItemId: textOr(stored.sourceItemId),
    sourceDocumentId,
    documentoEntradaId: textOr(stored.documentoEntradaId) || sourceDocumentId,
    aggregateId: textOr(stored.aggregateId) || sourceDocumentId,
    correlationId: textOr(stored.correlationId),
    encounterId: textOr(stored.encounterId),
    unitCost: numberOr(stored.unitCost, 0),
    note: textOr(stored.note),
    idempotencyKey: textOr(stored.idempotencyKey),
    syncStatus: oneOfOr(RECORD_SYNC_STATUSES, stored.syncStatus, 'synced'),
    occurredAt: textOrAbsent(stored.occurredAt) || now,
    createdAt: textOrAbsent(stored.createdAt) || now,
    updatedAt: textOrAbsent(stored.updatedAt) || now,
    ...presentFields({
      isFree: stored.isFree === true || undefined,
      reasonCode: oneOfOrAbsent(MOVEMENT_REASON_CODES, stored.reasonCode),
      locationId: nonBlankOrAbsent(stored.locationId),
      fromLocationId: nonBlankOrAbsent(stored.fromLocationId),
      deviceId: nonBlankOrAbsent(stored.deviceId),
      deletedAt: textOrAbsent(stored.deletedAt),
    }),
  };
}
