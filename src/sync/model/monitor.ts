/*
 * Defines the data that the sync monitor holds: waiting changes by kind, the progress of a cycle,
 * counts of trouble and lists of recent entries. The list of keys is the source of the count
 * types, so the compiler notices a kind that is left out elsewhere. The functions at the end build
 * the starting values, the snapshot being put together from the other two.
 */
import type { SyncRunSummary } from './server.ts';

/**
 * `as const` keeps the literal names; without it `EntityCountKey` would be any string. A name
 * added here must also get a zero in `createZeroEntityCounts` and an entry in `QUEUED_TYPE_NAMES`,
 * or type checking fails.
 */
export const ENTITY_COUNT_KEYS = [
  'clients',
  'animals',
  'products',
  'inventoryMovements',
  'services',
  'exams',
  'encounters',
  'encounterItems',
  'vaccineRecords',
  'charges',
  'payments',
  'installments',
  'batchCloses',
  'clientCredits',
  'suppliers',
  'payableTitles',
  'notasFiscais',
  'notasFiscaisItems',
] as const;

export type EntityCountKey = (typeof ENTITY_COUNT_KEYS)[number];
export type EntityCounts = Record<EntityCountKey, number>;

/** "error" stands only after a failed start-up. */
export type SyncStatus = 'offline' | 'syncing' | 'degraded' | 'conflict' | 'pending' | 'synced' | 'error';

export interface SyncProgress {
  /**
   * The state of the cycle, not the `SyncStatus` of the device. On 'running', `describeSituation`
   * shows `message` whatever the derived status is.
   */
  status: 'idle' | 'running' | 'success' | 'error' | 'warning';
  trigger: string;
  totalItems: number;
  processedItems: number;
  percent: number;
  /**
   * Null as long as no cycle has begun, as in the idle progress; readers have to expect that of
   * `finishedAt` too.
   */
  startedAt: string | null;
  finishedAt: string | null;
  message: string;
}

export interface SyncConflictSummary {
  id: string;
  entityName: string;
  entityId: string;
  /**
   * The snapshot counts the two apart, but `deriveSyncStatus` adds up such counts: one of either
   * is enough for 'conflict'.
   */
  syncStatus: 'conflict' | 'dead_letter';
  updatedAt: string;
  errorMessage: string;
}

export interface AttachmentIssue {
  encounterId: string;
  encounterNumber: string;
  attachmentId: string;
  fileName: string;
  uploadStatus: 'failed' | 'failed_permanent';
  reason: string;
  /** What the last attempt ended with; empty when nobody noted it. */
  uploadError: string;
  needsReattach: boolean;
  updatedAt: string;
}

export interface ProductImageIssue {
  productId: string;
  productName: string;
  assetId: string;
  fileName: string;
  /** The picture lies on this device, so this device can send it. */
  podeSubirDaqui: boolean;
  reason: string;
}

export interface AuditTrailSummary {
  id: string;
  eventType: string;
  entityName: string;
  entityId: string;
  occurredAt: string;
  summary: string;
}

export interface SyncMonitorSnapshot {
  /**
   * Holds a number for every counted kind, zero included, so readers need no fallback for a
   * missing key.
   */
  pendingByEntity: EntityCounts;
  progress: SyncProgress;
  conflictCount: number;
  deadLetterCount: number;
  /** Two people wrote each of them. All else of their records is where it belongs: nothing is wrong. */
  undecidedTextCount: number;
  /** Records of which only this device has the last change. */
  discardedCount: number;
  attachmentReuploadCount: number;
  irrecoverableAttachmentCount: number;
  productPhotosWithoutRemoteCopy: number;
  productPhotosUploadableHere: number;
  recentRuns: SyncRunSummary[];
  recentConflicts: SyncConflictSummary[];
  attachmentIssues: AttachmentIssue[];
  productImageIssues: ProductImageIssue[];
  recentAuditTrail: AuditTrailSummary[];
}

/**
 * Gives a new object at each call, so counting up in one result can't change another. The return
 * type demands a value for each key.
 */
export function createZeroEntityCounts(): EntityCounts {
  return {
    clients: 0,
    animals: 0,
    products: 0,
    inventoryMovements: 0,
    services: 0,
    exams: 0,
    encounters: 0,
    encounterItems: 0,
    vaccineRecords: 0,
    charges: 0,
    payments: 0,
    installments: 0,
    batchCloses: 0,
    clientCredits: 0,
    suppliers: 0,
    payableTitles: 0,
    notasFiscais: 0,
    notasFiscaisItems: 0,
  };
}

/**
 * The trigger and the message are taken as given. Because the status isn't 'running',
 * `describeSituation` uses this message only when the derived status is 'syncing'.
 */
export function createIdleSyncProgress(trigger: string, message: string): SyncProgress {
  return {
    status: 'idle',
    trigger,
    totalItems: 0,
    processedItems: 0,
    percent: 0,
    startedAt: null,
    finishedAt: null,
    message,
  };
}

/**
 * Lists and nested objects are new at each call, so two snapshots never share them.
 */
export function createInitialSyncMonitor(): SyncMonitorSnapshot {
  return {
    pendingByEntity: createZeroEntityCounts(),
    progress: createIdleSyncProgress('automatic', 'Sem ciclos de sincronização em execução.'),
    conflictCount: 0,
    deadLetterCount: 0,
    undecidedTextCount: 0,
    discardedCount: 0,
    attachmentReuploadCount: 0,
    irrecoverableAttachmentCount: 0,
    productPhotosWithoutRemoteCopy: 0,
    productPhotosUploadableHere: 0,
    recentRuns: [],
    recentConflicts: [],
    attachmentIssues: [],
    productImageIssues: [],
    recentAuditTrail: [],
  };
}
