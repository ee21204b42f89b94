import type { AuditEvent } from '@/audit/model/event.ts';
import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import type { ProductAtServer } from '@/catalog/model/shared-stock.ts';
import type { InventoryMovement, StockLocation } from '@/catalog/model/stock-types.ts';
import type { VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { Prescription } from '@/encounters/domain/model/prescription.ts';
import type { BatchClose } from '@/finance/model/batch-close.ts';
import type { Charge } from '@/finance/model/charge.ts';
import type { NotaFiscal, NotaFiscalItem } from '@/finance/model/fiscal.ts';
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import type { ClientCredit, Installment, Payment } from '@/finance/model/receivables.ts';
import type {
  PermissionRecord,
  RolePermission,
  SecurityRole,
  UserPermissionException,
  UserRoleAssignment,
} from '@/identity/model/permission-rows.ts';
import type { AuthSession, User } from '@/identity/model/user.ts';
import type { Animal } from '@/patients/model/animal.ts';
import type { Client } from '@/patients/model/client.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import type { Supplier } from '@/purchasing/model/supplier.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import type { PurchaseDocumentRow } from './purchase-document-row.ts';
import type { StoreName } from './tables.ts';

/** A row of the tables that hold named values instead of records. */
export interface KeyValueRow {
  key: string;
  value: unknown;
  updatedAt: string;
}

/** Booleans are no index keys: the active users are found by this number. */
export type UserRow = User & { isActiveKey: 0 | 1 };

/** The one sign-in of the device, always under the same key. */
export type AuthSessionRow = Omit<AuthSession, 'id'> & {
  key: 'current';
  sessionId: string;
  updatedAt: string;
};

export type ProductRow = Product & {
  /** Never leaves the device. */
  atServer?: ProductAtServer;
};

/** What today's code writes into each table; rows of earlier versions may lack fields. */
export interface StoreRows extends Record<StoreName, object> {
  clients: Client;
  animals: Animal;
  encounters: Encounter;
  encounterItems: EncounterItem;
  vaccineRecords: VaccineRecord;
  prescriptions: Prescription;
  charges: Charge;
  payments: Payment;
  installments: Installment;
  batchCloses: BatchClose;
  products: ProductRow;
  purchaseOrders: PurchaseOrder;
  inventoryMovements: InventoryMovement;
  serviceRecords: ServiceRecord;
  exams: Exam;
  suppliers: Supplier;
  payableTitles: PayableTitle;
  auditEvents: AuditEvent;
  outbox: OutboxItem;
  syncRecords: SyncRecord;
  users: UserRow;
  authSessions: AuthSessionRow;
  roles: SecurityRole;
  permissions: PermissionRecord;
  rolePermissions: RolePermission;
  userRoleAssignments: UserRoleAssignment;
  userPermissionExceptions: UserPermissionException;
  company: KeyValueRow;
  catalogs: KeyValueRow;
  appState: KeyValueRow;
  xmlImports: PurchaseDocumentRow;
  reproducaoFichas: KeyValueRow;
  notasFiscais: NotaFiscal;
  notasFiscaisItems: NotaFiscalItem;
  fiscalConfigs: KeyValueRow;
  clientCredits: ClientCredit;
  stockLocations: StockLocation;
}
