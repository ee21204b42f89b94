/*
 * Runs two repairs of catalog conflicts, one after the other, and logs their counts when they
 * changed something. Each has its own failure message and wrapper, so trouble in the first doesn't
 * cancel the second.
 */
import { startUpRepairs } from '@/container/index.ts';
import { bootstrapLogger, logFailure } from './bootstrap-log.ts';

/** Catalog records that an earlier version left in conflict go back to where sync can finish them. */
export async function repairSyncLeftovers(): Promise<void> {
  await logFailure('Falha ao reconciliar conflitos legados de catálogo durante o bootstrap.', async () => {
    const { syncRecordsFixed, orphanOutboxPurged } = await startUpRepairs.reconcileLegacyServiceConflicts();
    // Either count is enough: 0 records fixed and 3 outbox entries purged still gives a log line.
    if (syncRecordsFixed > 0 || orphanOutboxPurged > 0) {
      bootstrapLogger.info('Conflitos legados de serviços reconciliados no bootstrap.', {
        syncRecordsFixed,
        orphanOutboxPurged,
      });
    }
  });
  await logFailure('Falha ao reconverter conflitos de catálogo (LWW) durante o bootstrap.', async () => {
    const { reEnqueued } = await startUpRepairs.reconcileCatalogConflictsByLastWriter();
    if (reEnqueued > 0) {
      bootstrapLogger.info('Conflitos de catálogo reconvergidos por LWW no bootstrap.', { reEnqueued });
    }
  });
}
