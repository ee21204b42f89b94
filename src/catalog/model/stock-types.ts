import type { RecordSyncStatus } from '@/sync/model/record-sync-status.ts';
import type {
  InventoryMovementSource,
  InventoryMovementType,
  StockHealthStatus,
  StockLocationKind,
  WriteOffReason,
} from './stock-vocabulary.ts';

/** How the goods of a lot were packed when they came in. */
export interface PackagingSnapshot {
  unit: string;
  purchaseUnit: string;
  stockUnit: string;
  conversionFactor: number;
  packagingId?: string;
  packagingDescription?: string;
}

export interface ProductBatchAuditEntry {
  actorId: string;
  actorLogin?: string;
  reason: string;
  occurredAt: string;
}

/** Of one stock unit. */
export interface GoodsCost {
  unitCost: number;
  /** The supplier asked nothing for them: a cost of 0 is what they cost. Without it, nobody knows. */
  isFree?: boolean;
}

/** A lot of a product at one place. Quantities and cost count in the product's stock unit. */
export interface ProductBatch extends GoodsCost {
  id?: string;
  batchNumber: string;
  /** Those it had before they were corrected. What was taken of it then comes back to it. */
  formerNumbers?: string[];
  /** Absent: at the clinic's default location. */
  locationId?: string;
  supplierLotNumber?: string;
  gtin?: string;
  receivedAt?: string;
  manufacturingDate: string;
  manufacturedAt?: string;
  originationDate?: string;
  /** A calendar date, or empty. */
  expiryDate: string;
  bestBeforeAt?: string;
  removalAt?: string;
  alertAt?: string;
  /** Below zero after more was used than the records held. */
  quantity: number;
  quantityInitial?: number;
  reservedQuantity: number;
  packagingSnapshot?: PackagingSnapshot;
  source: 'manual' | 'xml' | 'legacy' | 'adjustment';
  /** The document or product that brought the lot into being. */
  sourceReferenceId: string;
  batchSource?: 'xml_valid' | 'xml_placeholder' | 'manual' | 'legacy_unknown';
  /** Counts only where it takes the lot out of use; every other status is computed anew. */
  status?: StockHealthStatus;
  auditTrail?: ProductBatchAuditEntry[];
  createdAt: string;
  updatedAt: string;
}

export interface StockLocation {
  id: string;
  schemaVersion: number;
  name: string;
  kind: StockLocationKind;
  isDefault: boolean;
  active: boolean;
  notes: string;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string;
}

/** An entry of the stock ledger. It is never edited: a later movement corrects it. */
export interface InventoryMovement extends GoodsCost {
  id: string;
  schemaVersion: number;
  productId: string;
  /** The product's name at the time. */
  productName: string;
  batchNumber: string;
  /** Without a sign: the type says which way the stock went. */
  quantity: number;
  movementType: InventoryMovementType;
  sourceType: InventoryMovementSource;
  reasonCode?: WriteOffReason;
  /** The product, encounter or purchase document that moved the stock. */
  sourceId: string;
  /** The line within it. */
  sourceItemId: string;
  sourceDocumentId: string;
  documentoEntradaId: string;
  aggregateId: string;
  /** All movements of one operation share it. */
  correlationId: string;
  encounterId: string;
  note: string;
  idempotencyKey: string;
  locationId?: string;
  /** Where the goods of a transfer came from. */
  fromLocationId?: string;
  syncStatus: RecordSyncStatus;
  /** On which it was recorded; absent on movements of earlier versions. */
  deviceId?: string;
  occurredAt: string;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string;
}
