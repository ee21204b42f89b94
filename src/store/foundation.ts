import type { AuditWriter } from '@/audit/model/event.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import type { Stores } from './stores.ts';

/** What each module's container builds its use cases from; for their transactions, see `transactionOver`. */
export interface Foundation {
  readonly stores: Stores;
  createAuditService(): AuditWriter;
  /** With an audit service, every change it queues leaves an entry in the audit trail as well. */
  createOutboxService(audit?: AuditWriter): OutboxWriter;
}
