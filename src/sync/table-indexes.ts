/*
 * Answers counts and lists by one field's exact value, through the database's indexes instead of
 * reading whole tables. Each call asks for the database anew, so loading this module doesn't touch
 * it.
 */
import { getDatabase } from '@/store/database.ts';
import type { SyncTableIndexes } from './use-cases/local-sync-figures.ts';

export const syncTableIndexes: SyncTableIndexes = {
  countOutboxByStatus: async (status) => getDatabase().outbox.where('status').equals(status).count(),
  countOutboxByAggregateType: async (aggregateType) =>
    getDatabase().outbox.where('aggregateType').equals(aggregateType).count(),
  countSyncRecords: async (status) => getDatabase().syncRecords.where('syncStatus').equals(status).count(),
  listSyncRecords: async (status) => getDatabase().syncRecords.where('syncStatus').equals(status).toArray(),
};
