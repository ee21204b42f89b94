import type { PlainObject } from '@/lib/values.ts';
import type { OutboxItem } from './outbox.ts';

/** What became of one change that was sent. */
export type SyncDispatchOutcome =
  | { kind: 'success'; remoteRevision?: string; canonicalEncounterNumber: string | null }
  | SyncConflictOutcome
  /** The server can't be reached; says nothing about the change itself. */
  | { kind: 'unavailable'; reason: string }
  | { kind: 'retry'; error: string }
  | { kind: 'permanent_failure'; error: string };

/** The server holds a version that this change does not know. */
export interface SyncConflictOutcome {
  kind: 'conflict';
  error: string;
  remoteRevision?: string;
  remoteRecord?: PlainObject;
}

export interface SyncTransport {
  isConfigured(): boolean;
  send(item: OutboxItem): Promise<SyncDispatchOutcome>;
  /** One outcome for each item, in their order. */
  sendBatch?(items: readonly OutboxItem[]): Promise<SyncDispatchOutcome[]>;
}
