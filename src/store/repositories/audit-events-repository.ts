import type { Table } from 'dexie';
import type { AuditEvent } from '@/audit/model/event.ts';
import { getDatabase } from '../database.ts';
import { auditEventMapper } from '../mappers.ts';
import { transactionOver } from '../transactions.ts';

const auditTransaction = transactionOver('auditEvents');

/** The audit trail only grows. The entries of one entity form a stream and are numbered in it. */
export class AuditEventsRepository {
  private get table(): Table<AuditEvent, string> {
    return getDatabase().auditEvents;
  }

  async list(): Promise<AuditEvent[]> {
    return (await this.table.toArray()).map(auditEventMapper.toEntity);
  }

  /** Newest first; after ten years the whole trail is too much to read for the top of a list. */
  async listLatest(
    limit: number,
    isWanted: (event: AuditEvent) => boolean = () => true,
  ): Promise<AuditEvent[]> {
    const events = this.table.orderBy('occurredAt').reverse().filter(isWanted).limit(limit);
    return (await events.toArray()).map(auditEventMapper.toEntity);
  }

  async listByType(eventType: string): Promise<AuditEvent[]> {
    return (await this.table.where('eventType').equals(eventType).toArray()).map(auditEventMapper.toEntity);
  }

  /** An entry that already has a number, as restored or received ones do, keeps it. */
  async append(event: AuditEvent): Promise<void> {
    // Two entries of one entity written at once would otherwise get the same number.
    await auditTransaction.run(async () => {
      const numbered = revisionOf(event) > 0 ? event : { ...event, ...(await this.nextRevision(event)) };
      await this.table.put(auditEventMapper.toRow(numbered));
    });
  }

  private async nextRevision({ entityName, entityId }: AuditEvent) {
    const events = await this.table.where('entityId').equals(entityId).toArray();
    const stream = events.filter((event) => event.entityName === entityName);
    const highest = stream.reduce((latest, event) => Math.max(latest, revisionOf(event)), 0);
    const revision = String(highest + 1);
    return { baseRevision: String(highest), revision, newRevision: revision };
  }
}

/** 0 for an entry without a number: repairs write such entries. */
function revisionOf(event: AuditEvent): number {
  const revision = String(event.revision ?? event.newRevision ?? '').trim();
  return /^\d+$/.test(revision) ? Number(revision) : 0;
}
