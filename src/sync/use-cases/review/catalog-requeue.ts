/*
 * Puts a refused product, service or exam back into the outgoing queue as this device now has it.
 * `requeue` reads the record, marks it as pending, queues an event that carries it and turns its
 * sync record back to waiting, all in one transaction. The base revision comes from the sync
 * record that the caller passes and isn't read again here.
 */
import type { CatalogEntityName, ReviewedRecord } from '@/catalog/model/catalog-review.ts';
import { stampAfter } from '@/platform/clock.ts';
import type { Stores, TransactionOver } from '@/store/types.ts';
import { CATALOG_EVENT_WORDS, requeueOperation } from '@/sync/model/catalog-requeue.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxEnqueueInput, OutboxWriter } from '@/sync/model/outbox.ts';
import { toWaitingSyncRecord } from '@/sync/model/quarantine.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import {
  latestStamp,
  type PartStamps,
  renewStamps,
  type StampedVersion,
} from '@/sync/model/version-stamps.ts';
import type { RecordStore } from '../records/kind.ts';

export interface CatalogRequeueDependencies {
  stores: Pick<Stores, 'products' | 'serviceRecords' | 'exams' | 'syncRecords'>;
  /** Without an audit trail: its table is in none of the transactions here. */
  outbox: OutboxWriter;
  transactionOver: TransactionOver;
}

/** Sends this device's version of a refused catalog record once more, on top of the server's revision. */
export class CatalogRequeue {
  private readonly deps: CatalogRequeueDependencies;

  constructor(deps: CatalogRequeueDependencies) {
    this.deps = deps;
  }

  async getRecord(entityName: CatalogEntityName, id: string): Promise<ReviewedRecord | undefined> {
    return this.storeOf(entityName).getById(id);
  }

  /** False when this device no longer has the record. */
  async requeue(
    entityName: CatalogEntityName,
    syncRecord: SyncRecord,
    correlationPrefix: string,
    isChosen = false,
  ): Promise<boolean> {
    const { stores, outbox, transactionOver } = this.deps;
    const table = entityName === 'services' ? 'serviceRecords' : entityName;
    // The three writes below stand or fall together: a record marked as pending without its event
    // would wait for nothing.
    return transactionOver(table, 'outbox', 'syncRecords').run(async () => {
      const now = new Date().toISOString();
      const record = await this.getRecord(entityName, syncRecord.entityId);
      // Nothing has been written yet, so the sync record stays as it was.
      if (!record) return false;
      const operation = requeueOperation(record);
      // Without a choice the record keeps its time and stamps, and `now` only fills in a missing
      // time. With one, the spread at the end replaces both, so it has to stay last.
      const waiting = {
        ...record,
        syncStatus: `pending_${operation}`,
        updatedAt: record.updatedAt || now,
        // What a person chose stands over whatever the server got meanwhile.
        ...(isChosen && { updatedAt: timeOfEdit(record, now), fieldHlc: renewed(record) }),
      } as const;
      await this.storeOf(entityName).upsert(waiting);
      await outbox.enqueue(requeueEvent(entityName, operation, waiting, syncRecord, correlationPrefix));
      await stores.syncRecords.save(toWaitingSyncRecord(syncRecord, now));
      return true;
    });
  }

  private storeOf(entityName: CatalogEntityName): RecordStore<ReviewedRecord> {
    const { products, serviceRecords, exams } = this.deps.stores;
    return { products, services: serviceRecords, exams }[entityName];
  }
}

/**
 * The new stamp is made from the latest one that the record bears, so that the choice comes after
 * every edit known here.
 */
function renewed({ fieldHlc = {} }: StampedVersion): PartStamps {
  return renewStamps(fieldHlc, stampAfter(latestStamp(Object.values(fieldHlc))));
}

/**
 * For a deleted product `flunixin` this gives the type `sync.product.delete` and the key
 * `products:flunixin:delete`. The key holds no time, so requeuing the same operation twice gives
 * the same key.
 */
function requeueEvent(
  entityName: CatalogEntityName,
  operation: string,
  record: ReviewedRecord,
  { remoteRevision }: SyncRecord,
  correlationPrefix: string,
): OutboxEnqueueInput {
  const { id, updatedAt } = record;
  return {
    type: `sync.${CATALOG_EVENT_WORDS[entityName]}.${operation}`,
    aggregateType: entityName,
    aggregateId: id,
    eventType: operation,
    payload: { id, entityId: id, aggregateId: id, entityName, updatedAt, record },
    correlationId: `${correlationPrefix}-${id}`,
    dedupeKey: `${entityName}:${id}:${operation}`,
    baseRevision: remoteRevision,
  };
}
