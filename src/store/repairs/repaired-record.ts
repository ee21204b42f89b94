import type { AuditEvent } from '@/audit/model/event.ts';
import { asPlainObject, storedFields } from '@/lib/values.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { withoutLocalAttachmentContent } from '@/sync/model/outbox-change.ts';
import type { StoreName } from '../tables.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { ensureRepairAuditEvent } from './audit-event.ts';

/** Stores a corrected financial record and has it sent. */
export async function saveRepairedRecord<Name extends StoreName>(
  transaction: UpgradeTransaction,
  table: Name,
  record: StoredRow<Name>,
  now: string,
): Promise<void> {
  await transaction.table(table).put(record);
  await enqueueRepairSync(transaction, table, record, now);
}

async function enqueueRepairSync(
  transaction: UpgradeTransaction,
  table: StoreName,
  record: object,
  now: string,
): Promise<void> {
  const id = textOr(storedFields<{ id: string }>(record).id);
  await queueRepairedRecord(transaction, now, {
    id: `repair-orphan-receivable-${table}-${id}`,
    aggregateType: table,
    aggregateId: id,
    payload: { record: withoutLocalAttachmentContent(asPlainObject(record)) },
    idempotencyKey: `${table}:${id}:repair-orphan-receivable:${now}`,
    dedupeKey: `${table}:${id}:repair-orphan-receivable`,
    correlationId: `repair-orphan-receivable:${id}`,
  });
}

type RecurringRepairEvent = Pick<
  AuditEvent,
  'id' | 'entityName' | 'entityId' | 'eventType' | 'payload' | 'module' | 'aggregateId'
>;

interface RecurringChange {
  readonly id: string;
  readonly table: StoreName;
  readonly record: object;
  readonly eventType?: string;
  readonly key: string;
  readonly correlationId: string;
}

/** Audits and sends a correction that may be needed again: those of every opening. */
export async function recordRecurringRepair(
  transaction: UpgradeTransaction,
  now: string,
  event: RecurringRepairEvent,
  { id, table, record, eventType = 'upsert', key, correlationId }: RecurringChange,
): Promise<void> {
  const isFirst = await ensureRepairAuditEvent(transaction, {
    ...event,
    occurredAt: now,
    origin: 'system',
    outcome: 'success',
  });
  await queueRepairedRecord(transaction, now, {
    id,
    aggregateType: table,
    aggregateId: event.entityId,
    eventType,
    payload: { record },
    // The server takes a known key for a repeated delivery: it would never store the second correction.
    idempotencyKey: isFirst ? key : `${key}:${now}`,
    dedupeKey: key,
    correlationId,
  });
}

type RepairedChange = Pick<
  OutboxItem,
  'id' | 'aggregateType' | 'aggregateId' | 'payload' | 'idempotencyKey' | 'dedupeKey' | 'correlationId'
> & { eventType?: string };

/**
 * A row of the same id that still waits gives way to this one: left alone, it would bring the server a state
 * that a later repair has corrected again.
 */
export async function queueRepairedRecord(
  transaction: UpgradeTransaction,
  now: string,
  change: RepairedChange,
): Promise<void> {
  await transaction.table('outbox').put({
    type: `sync.${change.aggregateType}.upsert`,
    eventType: 'upsert',
    ...change,
    status: 'pending',
    createdAt: now,
    updatedAt: now,
    retryCount: 0,
  });
}
