/*
 * Lists the refused sync records that belong to the catalog as reviews, and queues the local
 * version of one again once a person has chosen it. Listing pairs each refused sync record with
 * its catalog record. Requeueing starts from such a review, reads its sync record afresh, queues
 * the change, writes an audit event and then asks for an incremental sync.
 */
import type { AuditWriter } from '@/audit/model/event.ts';
import {
  buildCatalogReview,
  type CatalogConflictReview,
  normalizeCatalogEntityName,
} from '@/catalog/model/catalog-review.ts';
import { presentFields } from '@/lib/stored-values.ts';
import type { Stores } from '@/store/types.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import { listRefusedSyncRecords } from '../cycle/local-sync-figures.ts';
import type { CatalogRequeue } from './catalog-requeue.ts';
import type { RequestManualSync } from './quarantine.ts';

export interface CatalogReviewsDependencies {
  syncRecords: Pick<Stores['syncRecords'], 'getById' | 'listByStatus'>;
  catalog: CatalogRequeue;
  audit: AuditWriter;
  requestManualSync: RequestManualSync;
}

/** Refused products, services and exams: a person checks them before they are sent again. */
export class CatalogReviews {
  private readonly deps: CatalogReviewsDependencies;

  constructor(deps: CatalogReviewsDependencies) {
    this.deps = deps;
  }

  async listCatalogConflictReviews(): Promise<CatalogConflictReview[]> {
    const refused = await listRefusedSyncRecords(this.deps.syncRecords);
    const reviews = await Promise.all(refused.map((syncRecord) => this.review(syncRecord)));
    return reviews.filter((review) => review !== null);
  }

  async requeueCatalogLocalVersion(review: CatalogConflictReview, actorId: string): Promise<void> {
    const { syncRecords, catalog, requestManualSync } = this.deps;
    // The review may have been on the screen for a while, so the requeue and the audit event use
    // the sync record as it is stored now.
    const syncRecord = await syncRecords.getById(review.id);
    if (!syncRecord) throw new Error('Registro de sincronização não encontrado.');
    const { entityName, entityLabel } = review;
    // The label drops one final s: exams gives sync-review-exam.
    const isQueued = await catalog.requeue(
      entityName,
      syncRecord,
      `sync-review-${entityName.replace(/s$/, '')}`,
      true,
    );
    // Thrown before the audit and the sync request, so a choice that queued nothing is neither
    // recorded as a success nor followed by a sync.
    if (!isQueued) throw new Error(`${entityLabel} local não encontrado para reenvio.`);
    await this.auditChoice(review, syncRecord, actorId);
    await requestManualSync('incremental', `manual-conflict-${entityName}`);
  }

  private async review(syncRecord: SyncRecord): Promise<CatalogConflictReview | null> {
    // Refused records of other kinds end here as null, without a catalog lookup, and the list
    // filters them out.
    const entityName = normalizeCatalogEntityName(syncRecord.entityName);
    if (!entityName) return null;
    const record = await this.deps.catalog.getRecord(entityName, syncRecord.entityId);
    return buildCatalogReview(entityName, syncRecord, record);
  }

  private async auditChoice(
    { entityName, entityId }: CatalogConflictReview,
    { id, correlationId, remoteRevision }: SyncRecord,
    actorId: string,
  ): Promise<void> {
    await this.deps.audit.capture({
      entityName: 'sync_conflict',
      entityId: id,
      eventType: 'sync.conflict_resolved_manual',
      actor: { id: actorId },
      origin: 'web',
      module: 'sync',
      aggregateId: entityId,
      outcome: 'success',
      payload: { entityName, entityId, resolution: 'requeue', ...presentFields({ remoteRevision }) },
      syncStatus: 'queued',
      ...presentFields({ correlationId }),
    });
  }
}
