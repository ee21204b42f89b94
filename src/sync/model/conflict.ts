import { isPlainObject, type PlainObject, storedFields } from '@/lib/values.ts';
import { hasSeenAny } from './version-stamps.ts';

/** An edit that crossed a newer one of another device, held until somebody chooses. */
export interface SyncConflictRecord {
  id: string;
  aggregateType: string;
  aggregateId: string;
  /** What this device sent. The stored record may have changed since. */
  localRecord: PlainObject;
  remoteRecord: PlainObject | null;
  /** Null when the server's version came without one. */
  remoteRevision: string | null;
  detectedAt: string;
}

export interface DetectedConflict extends Omit<SyncConflictRecord, 'id' | 'detectedAt' | 'remoteRevision'> {
  remoteRevision?: string | null | undefined;
}

/** What the push needs of the held conflicts. */
export interface SyncConflictRecorder {
  record(conflict: DetectedConflict): Promise<SyncConflictRecord>;
  get(aggregateType: string, aggregateId: string): Promise<SyncConflictRecord | undefined>;
  /** False when none was held. */
  resolve(aggregateType: string, aggregateId: string): Promise<boolean>;
}

export type VersionChoice = 'keepLocal' | 'acceptRemote';
export type ConflictResolution = VersionChoice | 'dismissed';

export interface SyncConflictTelemetry {
  detected: number;
  resolvedKeepLocal: number;
  resolvedAcceptRemote: number;
  resolvedDismissed: number;
  lastDetectedAt: string | null;
  lastResolvedAt: string | null;
}

export const EMPTY_CONFLICT_TELEMETRY: Readonly<SyncConflictTelemetry> = {
  detected: 0,
  resolvedKeepLocal: 0,
  resolvedAcceptRemote: 0,
  resolvedDismissed: 0,
  lastDetectedAt: null,
  lastResolvedAt: null,
};

/** The two versions are joined in all but the texts that crossed: somebody has to read them. */
export function isAboutTexts({ localRecord }: Pick<SyncConflictRecord, 'localRecord'>): boolean {
  return hasSeenAny(localRecord);
}

export function normalizeEntityTypeName(name: string): string {
  return name.trim().toLowerCase();
}

export function syncConflictId(aggregateType: string, aggregateId: string): string {
  return `${aggregateType}:${aggregateId}`;
}

export function isStoredSyncConflict(value: unknown): value is SyncConflictRecord {
  const { id, aggregateType, aggregateId, detectedAt } = storedFields<SyncConflictRecord>(value);
  return (
    isPlainObject(value) &&
    [id, aggregateType, aggregateId, detectedAt].every((field) => typeof field === 'string')
  );
}
