/*
 * Describes a purchase order with its lines and audit trail, and supplies the labels for the trail
 * and a blank order to start from. Amounts and receipt statuses are stored along with the figures
 * they derive from, so a change to a quantity, cost or discount calls for a recalculation. The
 * status types are imported as types only, which keeps this module and the status module from
 * loading each other in a circle.
 */
import { createId } from '@/lib/ids.ts';
import type { RecordSyncStatus } from '@/sync/model/record-sync-status.ts';
import type { PartStamps } from '@/sync/model/version-stamps.ts';
import type { PurchaseOrderItemStatus, PurchaseOrderStatus } from './order-status.ts';

export const PURCHASE_ORDER_SCHEMA_VERSION = 1;

/** One order to one supplier. Amounts are reais, quantities have 4 decimals; dates are empty until they are known. */
export interface PurchaseOrder {
  id: string;
  schemaVersion: number;
  /** "PC-2026-0000000001". */
  number: string;
  /**
   * Receipts change it through the roll-up of the lines.
   */
  status: PurchaseOrderStatus;
  source: 'manual' | 'replenishment' | 'critical_replenishment';
  /**
   * May be empty when only the supplier's name is known.
   */
  supplierId: string;
  supplierName: string;
  supplierDocumentDigits: string;
  expectedDeliveryDate: string;
  paymentTermDays: number;
  notes: string;
  internalNotes: string;
  items: PurchaseOrderItem[];
  /**
   * Before discounts. This and the next three are derived: a recalculation overwrites whatever was
   * put here.
   */
  subtotalAmount: number;
  discountAmount: number;
  totalAmount: number;
  /**
   * Received goods at unit cost, at most the quantity ordered and without regard to discounts.
   */
  receivedAmount: number;
  approvedByUserId: string;
  approvedAt: string;
  cancelledByUserId: string;
  cancelledAt: string;
  cancellationReason: string;
  closedAt: string;
  correlationId: string;
  idempotencyKey: string;
  auditTrail: PurchaseOrderAuditEntry[];
  syncStatus: RecordSyncStatus;
  /**
   * Absent while the order lives; once set, the order can't be edited, whatever its status.
   */
  deletedAt?: string;
  fieldHlc?: PartStamps;
  createdAt: string;
  updatedAt: string;
}

/**
 * A line keeps its own copy of the product's name and code beside the id.
 */
export interface PurchaseOrderItem {
  id: string;
  productId: string;
  productName: string;
  productCode: string;
  supplierItemCode: string;
  unit: string;
  quantityOrdered: number;
  /** All that has arrived so far. */
  quantityReceived: number;
  unitCost: number;
  /** For the whole line. */
  discountAmount: number;
  /**
   * Quantity times cost less the discount, rounded to cents and never below 0.
   */
  totalAmount: number;
  expectedDeliveryDate: string;
  requiresBatch: boolean;
  requiresExpiry: boolean;
  /**
   * A cancelled line takes no receipts and has no say in the order's status.
   */
  status: PurchaseOrderItemStatus;
  recommendationSnapshot?: ReplenishmentSnapshot;
  notes: string;
  createdAt: string;
  updatedAt: string;
}

/** The figures that spoke for ordering the product, as they were then. */
export interface ReplenishmentSnapshot {
  productId: string;
  productName: string;
  calculatedAt: string;
  periodDays: number;
  availableStock: number;
  physicalStock: number;
  reservedStock: number;
  openPurchaseQuantity: number;
  averageDailyDemand: number;
  leadTimeDays: number;
  safetyStockQuantity: number;
  reorderPoint: number;
  targetCoverageDays: number;
  targetStockQuantity: number;
  suggestedQuantity: number;
  /**
   * `null` stands for no such date, unlike the order's own dates, which are empty then.
   */
  expectedStockoutAt: string | null;
  reason: string;
}

/**
 * Plain values only, so that a trail entry can be shown as text. A stored `null` is kept apart
 * from an absent value, though both are displayed alike.
 */
export type AuditScalar = string | number | boolean | null;

export interface PurchaseOrderAuditEntry {
  id: string;
  /**
   * A plain string, so an event that has no label yet can still be stored and shown.
   */
  eventType: string;
  actorId: string;
  actorLogin?: string;
  occurredAt: string;
  reason?: string;
  /** The changed field, "itemAdded" or "itemRemoved". */
  field?: string;
  itemId?: string;
  beforeValue?: AuditScalar;
  afterValue?: AuditScalar;
}

/** An event type or field without a label is shown as it stands. */
export const PURCHASE_ORDER_AUDIT_EVENT_LABELS: Readonly<Record<string, string>> = {
  'purchase-order.created-from-replenishment': 'Pedido criado por reposição',
  'purchase-order.draft-updated': 'Pedido editado',
  'purchase-order.approved': 'Pedido aprovado',
  'purchase-order.sent': 'Pedido enviado',
  'purchase-order.received': 'Recebimento registrado',
  'purchase-order.closed': 'Pedido fechado',
  'purchase-order.cancelled': 'Pedido cancelado',
};

/**
 * Fields of the order and of its lines share this table; a name that both have, such as `notes`,
 * gets one label.
 */
export const PURCHASE_ORDER_FIELD_LABELS: Readonly<Record<string, string>> = {
  supplierName: 'Fornecedor',
  supplierDocumentDigits: 'Documento do fornecedor',
  expectedDeliveryDate: 'Entrega prevista',
  paymentTermDays: 'Prazo de pagamento',
  notes: 'Observações',
  internalNotes: 'Observações internas',
  productCode: 'Código do produto',
  supplierItemCode: 'Código no fornecedor',
  unit: 'Unidade',
  quantityOrdered: 'Quantidade',
  unitCost: 'Custo unitário',
  discountAmount: 'Desconto',
  itemAdded: 'Item incluído',
  itemRemoved: 'Item excluído',
};

/**
 * Every call makes new arrays and a new correlation id, so two blank orders share nothing. The id
 * and number stay empty here, and the sync status marks the order as not yet created elsewhere.
 */
export function createEmptyPurchaseOrder(): PurchaseOrder {
  // Read once, so that both stamps of a new order are equal.
  const now = new Date().toISOString();
  return {
    id: '',
    schemaVersion: PURCHASE_ORDER_SCHEMA_VERSION,
    number: '',
    status: 'draft',
    source: 'manual',
    supplierId: '',
    supplierName: '',
    supplierDocumentDigits: '',
    expectedDeliveryDate: '',
    paymentTermDays: 0,
    notes: '',
    internalNotes: '',
    items: [],
    subtotalAmount: 0,
    discountAmount: 0,
    totalAmount: 0,
    receivedAmount: 0,
    approvedByUserId: '',
    approvedAt: '',
    cancelledByUserId: '',
    cancelledAt: '',
    cancellationReason: '',
    closedAt: '',
    correlationId: createId('po-corr'),
    idempotencyKey: '',
    auditTrail: [],
    syncStatus: 'pending_create',
    createdAt: now,
    updatedAt: now,
  };
}
