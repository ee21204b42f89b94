import { isKeyOf } from '@/lib/stored-values.ts';
import { isOneOf } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import { CATALOG_EVENT_WORDS } from '@/sync/model/catalog-requeue.ts';
import { normalizeEntityTypeName } from '@/sync/model/conflict.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import { listRefusedSyncRecords } from '../cycle/local-sync-figures.ts';
import type { CatalogRequeue } from './catalog-requeue.ts';

const SERVICE_NAMES = ['service', 'services', 'servicerecords'];
const RECONCILED_MESSAGE =
  'Conflito legado reconciliado automaticamente: serviço não existe mais no catálogo local e foi migrado para exames.';

interface StartUpRepairsDeps {
  stores: Pick<Stores, 'serviceRecords' | 'syncRecords' | 'outbox'>;
  catalog: CatalogRequeue;
}

/** Brings catalog records that an earlier version left stuck back to where the sync can finish them. */
export class StartUpRepairs {
  private readonly deps: StartUpRepairsDeps;

  constructor(deps: StartUpRepairsDeps) {
    this.deps = deps;
  }

  /** The services once moved into the exam catalog: nobody can settle a conflict about one that is gone. */
  async reconcileLegacyServiceConflicts(): Promise<{ syncRecordsFixed: number; orphanOutboxPurged: number }> {
    const { stores } = this.deps;
    const isServiceName = (name: string) => isOneOf(SERVICE_NAMES, normalizeEntityTypeName(name));
    const [conflicts, changes] = await Promise.all([
      stores.syncRecords.listByStatus('conflict'),
      stores.outbox.listByAggregateType(isServiceName),
    ]);
    // Read last: a service that another tab saves meanwhile would otherwise seem lost, and its change be dropped.
    const serviceIds = new Set((await stores.serviceRecords.list()).map(({ id }) => id.trim()));
    const isLost = (id: string) => id.trim() !== '' && !serviceIds.has(id.trim());

    const lost = conflicts.filter(
      ({ entityName, entityId }) => isServiceName(entityName) && isLost(entityId),
    );
    for (const record of lost) await stores.syncRecords.save(asReconciled(record));
    const orphans = changes.filter(({ status, aggregateId }) => status !== 'synced' && isLost(aggregateId));
    await stores.outbox.deleteMany(orphans.map(({ id }) => id));
    return { syncRecordsFixed: lost.length, orphanOutboxPurged: orphans.length };
  }

  /** Sends the local version of every refused catalog record again; the last writer wins. */
  async reconcileCatalogConflictsByLastWriter(): Promise<{ reEnqueued: number }> {
    const { stores, catalog } = this.deps;
    let reEnqueued = 0;
    for (const record of await listRefusedSyncRecords(stores.syncRecords)) {
      const name = normalizeEntityTypeName(record.entityName);
      if (!isKeyOf(CATALOG_EVENT_WORDS, name) || record.entityId.trim() === '') continue;
      if (await catalog.requeue(name, record, 'catalog-lww-reconcile')) reEnqueued += 1;
    }
    return { reEnqueued };
  }
}

function asReconciled({ failureKind: _kind, ...record }: SyncRecord): SyncRecord {
  const now = new Date().toISOString();
  return {
    ...record,
    syncStatus: 'synced',
    status: 'synced',
    errorMessage: RECONCILED_MESSAGE,
    lastSuccessAt: record.lastSuccessAt ?? now,
    updatedAt: now,
  };
}
