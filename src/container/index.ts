/** The data layer as screens, widgets and the shell see it. */
export { getStorageEstimate } from '@/store/blob-store.ts';
export { leaveReplacedDatabase, onDatabaseTakeover } from '@/store/database.ts';
export { isDataKeptInMemoryOnly } from '@/store/indexed-db.ts';
export { hasUpgradedData, initializeDatabase as initializeLocalDatabase } from '@/store/opening.ts';
export type { StoreName } from '@/store/tables.ts';
export { onRowsWritten } from '@/store/written-rows.ts';
export { setOutboxHlcClock } from '@/sync/use-cases/outbox/outbox-service.ts';
export { SYNC_API_BASE_URL } from '@/sync/use-cases/server-api/base-address.ts';
export { fetchServerHealth } from '@/sync/use-cases/server-api/health.ts';
export * from './accessors.ts';
export { connectPageServices } from './page-services.ts';
