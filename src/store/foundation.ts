import type { AuditWriter } from '@/audit/model/event.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import type { Stores } from './stores.ts';

/** The kinds of record that people change and the clinic's devices share. */
type SharedKind =
  | 'clients'
  | 'animals'
  | 'encounters'
  | 'encounterItems'
  | 'vaccineRecords'
  | 'prescriptions'
  | 'products'
  | 'serviceRecords'
  | 'exams'
  | 'inventoryMovements'
  | 'purchaseOrders'
  | 'suppliers'
  | 'payableTitles'
  | 'charges'
  | 'payments'
  | 'installments'
  | 'batchCloses'
  | 'clientCredits'
  | 'notasFiscais'
  | 'notasFiscaisItems';

type RecordOf<Kind extends SharedKind> = NonNullable<Awaited<ReturnType<Stores[Kind]['getById']>>>;

export type RecordWriters = { readonly [Kind in SharedKind]: RecordWriter<RecordOf<Kind>> };

/** What each module's container builds its use cases from; for their transactions, see `transactionOver`. */
export interface Foundation {
  readonly stores: Stores;
  createAuditService(): AuditWriter;
  /** With an audit service, every change it queues leaves an entry in the audit trail as well. */
  createOutboxService(audit?: AuditWriter): OutboxWriter;
  createRecordWriters(audit?: AuditWriter): RecordWriters;
}
