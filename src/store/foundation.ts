import type { AuditWriter } from '@/audit/model/event.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import type { ReproductionFicha } from '@/clinical/model/reproduction.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import type { Stores } from './stores.ts';
import type { StoreRows } from './tables.ts';

/** No other device has their rows, or these arrive in ways of their own. */
type OtherTable =
  | ('auditEvents' | 'outbox' | 'syncRecords' | 'users' | 'authSessions' | 'roles' | 'permissions')
  | ('rolePermissions' | 'userRoleAssignments' | 'userPermissionExceptions' | 'fiscalConfigs')
  | ('company' | 'catalogs' | 'appState' | 'xmlImports' | 'reproducaoFichas' | 'stockLocations');

/** What people change and all devices of the clinic share. */
interface SharedRecords extends Omit<StoreRows, OtherTable> {
  products: Product;
  hospitalizations: Hospitalization;
  reproductionFichas: ReproductionFicha;
  /** By their document key. */
  purchaseDocuments: PurchaseDocument;
}

export type RecordWriters = { readonly [Kind in keyof SharedRecords]: RecordWriter<SharedRecords[Kind]> };

/** What each module's container builds its use cases from; for their transactions, see `transactionOver`. */
export interface Foundation {
  readonly stores: Stores;
  createAuditService(): AuditWriter;
  /** With an audit service, every change it queues leaves an entry in the audit trail as well. */
  createOutboxService(audit?: AuditWriter): OutboxWriter;
  createRecordWriters(audit?: AuditWriter): RecordWriters;
}
