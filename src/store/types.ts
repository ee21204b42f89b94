/** All that use cases may know of the store; the objects themselves are given to them. */
export type { BackupRows } from './backup/all-rows.ts';
export type { RestorableRows } from './backup/restorable-rows.ts';
export type { StoredBlob } from './blob-store.ts';
export type { Foundation, RecordWriters } from './foundation.ts';
export type { PersistedValues } from './persisted-values.ts';
export type { PulledRows, Settlement, UnsettledRows } from './pulled-rows.ts';
export type { EncountersRepository } from './repositories/encounters-repository.ts';
export type { OutboxRepository } from './repositories/outbox-repository.ts';
export type { SyncRecordsRepository } from './repositories/sync-records-repository.ts';
export type { Stores } from './stores.ts';
export type { StoreName } from './tables.ts';
export type { TransactionOver, TransactionRunner } from './transactions.ts';
export type { WatchedRows } from './watched-rows.ts';
