import type { AuditWriter } from '@/audit/model/event.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { getStoredTenantId, setStoredTenantId } from '@/platform/device-values.ts';
import type { OutboxRepository, TransactionRunner } from '@/store/types.ts';
import { alignCausalOrder } from '@/sync/model/causal-order.ts';
import { readNamedOutboxEvent } from '@/sync/model/named-outbox-event.ts';
import type {
  OutboxEnqueueInput,
  OutboxFailureKind,
  OutboxItem,
  OutboxPayload,
  OutboxWriter,
} from '@/sync/model/outbox.ts';
import {
  DEFAULT_TENANT_ID,
  normalizeEnqueueInput,
  type OutboxChange,
  readOutboxRecordUpdatedAt,
} from '@/sync/model/outbox-change.ts';
import { computeOutboxRetryDelay, MAX_RETRY_ATTEMPTS } from '@/sync/model/outbox-retry.ts';
import { retryNow, retryUnreached, reviveStaleItems } from '@/sync/model/outbox-revival.ts';
import {
  acknowledgeItem,
  createItem,
  failItem,
  holdItem,
  reuseItem,
  takeItem,
} from '@/sync/model/outbox-transitions.ts';
import { CALLERS_TRANSACTION } from './callers-transaction.ts';
import { byEnqueueOrder, holdsSentContent } from './enqueue-order.ts';
import { applyHlcStamp, setOutboxHlcClock } from './outbox-clock.ts';

export { setOutboxHlcClock };

/** The changes that wait for the clinic's server. */
export class OutboxService implements OutboxWriter {
  static readonly MAX_RETRY_ATTEMPTS = MAX_RETRY_ATTEMPTS;
  static readonly getDelayMs = computeOutboxRetryDelay;

  private readonly repository: OutboxRepository;
  private readonly audit: AuditWriter | undefined;
  private readonly transaction: TransactionRunner;

  /**
   * Writers enqueue inside the transaction of their own change. Whoever sends, parks or revives rows hands one
   * in: what is saved between reading a row and writing it back would be lost.
   */
  constructor(repository: OutboxRepository, audit?: AuditWriter, transaction = CALLERS_TRANSACTION) {
    this.repository = repository;
    this.audit = audit;
    this.transaction = transaction;
  }

  async enqueue(input: OutboxEnqueueInput): Promise<OutboxItem>;
  /** For events that name their record only in the type and the payload. */
  async enqueue(type: string, payload?: OutboxPayload): Promise<OutboxItem>;
  async enqueue(given: OutboxEnqueueInput | string, payload?: OutboxPayload): Promise<OutboxItem> {
    const input = typeof given === 'string' ? readNamedOutboxEvent(given, payload) : given;
    const change = applyHlcStamp(normalizeEnqueueInput(input));
    adoptTenant(change);
    return this.transaction.run(async () => {
      await this.deleteOutdatedRepairs(change);
      const open = await this.repository.findOpenByDedupeKey(change.dedupeKey);
      const now = nowIso();
      const item = open ? reuseItem(open, change, now) : createItem(change, now);
      await this.repository.put(item);
      await this.auditEnqueue(item, open === undefined);
      return item;
    });
  }

  /**
   * For what an upload adds to a record that was sent before. Queues nothing while the user has to choose
   * between two versions of it: this would choose for them. Nor does it replace a waiting edit that is newer than
   * the record: another device's deletion was stored over it, and the server has yet to judge between the two.
   */
  async enqueueFollowUp(input: OutboxEnqueueInput): Promise<OutboxItem | null> {
    return this.transaction.run(async () => {
      const rows = await this.repository.listByAggregateId(input.aggregateId);
      const time = readOutboxRecordUpdatedAt(input.payload ?? {});
      const isInTheWay = rows.some(
        ({ status, aggregateType, payload }) =>
          aggregateType === input.aggregateType &&
          (status === 'conflict' || readOutboxRecordUpdatedAt(payload) > time),
      );
      return isInTheWay ? null : this.enqueue(input);
    });
  }

  async listPending(): Promise<OutboxItem[]> {
    return this.repository.listPending();
  }

  /** What may be sent now, in the order in which it was saved. */
  async listProcessable(now = nowIso()): Promise<OutboxItem[]> {
    return (await this.repository.listProcessable(now)).sort(byEnqueueOrder);
  }

  /** Of each causal chain only the first open row may go out; gives the number of rows that this changed. */
  async realignCausalOrder(now = nowIso()): Promise<number> {
    return this.rewrite(
      () => this.repository.listAll(),
      (items) => alignCausalOrder(items, now),
    );
  }

  async resetBackoffForManualSync(now = nowIso()): Promise<number> {
    return this.rewrite(
      () => this.repository.listByStatus('failed', 'dead_letter'),
      (items) => retryNow(items, now),
    );
  }

  async retryUnreached(now = nowIso()): Promise<number> {
    return this.rewrite(
      () => this.repository.listByStatus('failed', 'dead_letter'),
      (items) => retryUnreached(items, now),
    );
  }

  async requeueStaleProcessing(now = nowIso()): Promise<number> {
    return this.rewrite(
      () => this.repository.listByStatus('processing', 'failed'),
      (items) => reviveStaleItems(items, now),
    );
  }

  /** Takes the row with its content of this moment; gives nothing when it no longer waits. */
  async markProcessing({ id }: OutboxItem): Promise<OutboxItem | undefined> {
    return this.transaction.run(async () => {
      const item = await this.repository.getById(id);
      if (item?.status !== 'pending' && item?.status !== 'failed') return undefined;
      const taken = takeItem(item, nowIso());
      await this.repository.put(taken);
      return taken;
    });
  }

  async markParked({ nextRetryAt: _retry, ...item }: OutboxItem, errorMessage: string): Promise<OutboxItem> {
    return this.persist({ ...item, status: 'parked', updatedAt: nowIso(), errorMessage });
  }

  /** Deletes the row; the copy that it gives is stored nowhere. It also tells what a pull noted in the row meanwhile. */
  async markSucceeded(item: OutboxItem, remoteRevision?: string): Promise<OutboxItem> {
    return this.transaction.run(async () => {
      const stored = await this.repository.getById(item.id);
      const isSent = stored !== undefined && holdsSentContent(stored, item);
      if (isSent) await this.repository.delete(item.id);
      return acknowledgeItem(isSent ? stored : item, remoteRevision, nowIso());
    });
  }

  /** Earlier versions kept rows that the server had acknowledged. */
  async purgeSyncedOperationalResidue(): Promise<number> {
    return this.repository.deleteByStatus('synced');
  }

  async markConflict(item: OutboxItem, message: string, remoteRevision?: string): Promise<OutboxItem> {
    return this.persist(holdItem(item, message, remoteRevision, nowIso()));
  }

  async markUnavailable(item: OutboxItem, reason: string): Promise<OutboxItem> {
    return this.markFailed(item, reason, 'unavailable');
  }

  async markFailed(
    item: OutboxItem,
    message: string,
    kind: OutboxFailureKind = 'transient',
  ): Promise<OutboxItem> {
    return this.persist(failItem(item, message, kind, nowIso()));
  }

  /**
   * Stores how sending went, unless a save put newer content into the row meanwhile: that must still go out.
   * Gives the row as it then lies; a row that somebody deleted stays away.
   */
  private async persist(outcome: OutboxItem): Promise<OutboxItem> {
    return this.transaction.run(async () => {
      const stored = await this.repository.getById(outcome.id);
      if (!stored) return outcome;
      if (!holdsSentContent(stored, outcome)) return stored;
      // What another cycle's pull noted in the row meanwhile must outlast the failure.
      const { passedOver, replaced } = stored;
      const row = { ...outcome, ...presentFields({ passedOver, replaced }) };
      await this.repository.put(row);
      return row;
    });
  }

  /** `read` gives the rows that may change. */
  private async rewrite(
    read: () => Promise<OutboxItem[]>,
    change: (items: readonly OutboxItem[]) => OutboxItem[],
  ): Promise<number> {
    return this.transaction.run(async () => {
      const changed = change(await read());
      await this.repository.putMany(changed);
      return changed.length;
    });
  }

  /** What a data repair queued for the record, sent after this newer version, would undo it. */
  private async deleteOutdatedRepairs({ aggregateType, aggregateId, payload }: OutboxChange): Promise<void> {
    const rows = await this.repository.listByAggregateId(aggregateId);
    const outdated = rows.filter(
      (row) =>
        row.id.startsWith('repair-') &&
        row.aggregateType === aggregateType &&
        row.status !== 'processing' &&
        readOutboxRecordUpdatedAt(row.payload) <= readOutboxRecordUpdatedAt(payload),
    );
    await this.repository.deleteMany(outdated.map(({ id }) => id));
  }

  private async auditEnqueue(item: OutboxItem, isNew: boolean): Promise<void> {
    const { id, type, aggregateType, aggregateId, dedupeKey, correlationId } = item;
    await this.audit?.capture({
      entityName: 'sync_outbox',
      entityId: id,
      eventType: 'sync.enqueue',
      actor: { id: 'system.local' },
      origin: 'web',
      module: 'sync',
      aggregateId,
      payload: { type, aggregateType, aggregateId, dedupeKey },
      syncStatus: 'queued',
      ...(isNew && { correlationId }),
    });
  }
}

/** The pull needs the device's clinic. One that is known stays: a record from elsewhere must not change it. */
function adoptTenant({ payload }: OutboxChange): void {
  const tenantId = payload.metadata?.['tenantId'];
  if (typeof tenantId !== 'string' || tenantId === DEFAULT_TENANT_ID) return;
  if (getStoredTenantId() === null) setStoredTenantId(tenantId);
}

function nowIso(): string {
  return new Date().toISOString();
}
