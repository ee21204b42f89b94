import { isOneOf, isPlainObject, type PlainObject, storedFields } from '@/lib/values.ts';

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
  /** False when none was held. */
  resolve(aggregateType: string, aggregateId: string): Promise<boolean>;
}

export type ConflictResolution = 'keepLocal' | 'acceptRemote' | 'dismissed';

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

const LAST_WRITER_WINS = [
  ...['product', 'products', 'service', 'services', 'servicerecords', 'exam', 'exams'],
  ...['client', 'clients', 'animal', 'animals', 'encounter', 'encounters', 'encounteritem', 'encounteritems'],
  ...['charge', 'charges', 'payment', 'payments', 'installment', 'installments', 'batchclose', 'batchcloses'],
  ...['clientcredit', 'clientcredits', 'payabletitle', 'payabletitles', 'supplier', 'suppliers'],
  ...['notafiscal', 'notasfiscais', 'notasfiscaisitems', 'vaccinerecord', 'vaccinerecords'],
  ...['inventorymovement', 'inventorymovements', 'purchaseorder', 'purchaseorders', 'xmlimports'],
  ...['reproducao', 'reproducaoequina'],
];

/** Only these are ever held for a person. The singular names are of older versions, whose rows are settled. */
const SURFACEABLE = ['encounters', 'reproducao', 'animals', 'clients', 'purchaseorders', 'purchaseorder'];

export type ConflictPolicy = 'remote-wins' | 'manual-review';

export const syncConflictPolicy = {
  /** Manual review parks nothing: the change is tried again until it is given up. */
  resolve({ entityName }: { entityName: string; eventType?: string }): ConflictPolicy {
    return isOneOf(LAST_WRITER_WINS, normalizeEntityTypeName(entityName)) ? 'remote-wins' : 'manual-review';
  },
};

export function isSurfaceableConflictType(aggregateType: string): boolean {
  return isOneOf(SURFACEABLE, normalizeEntityTypeName(aggregateType));
}

/** Both versions of a visit or a mare's season are joined in all else: somebody has to read the two texts. */
export function isAboutTexts({ aggregateType }: { aggregateType?: string }): boolean {
  return aggregateType === 'encounters' || aggregateType === 'reproducao';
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
