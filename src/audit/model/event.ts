import type { PlainObject } from '@/lib/values.ts';

export type AuditOutcome = 'success' | 'failure' | 'rejected' | 'conflict';
type AuditSensitivity = 'internal' | 'confidential' | 'restricted';
type AuditRetentionClass = 'standard' | 'regulated';

/** One entry of the audit trail. Repairs and early versions wrote shorter ones: most fields may be missing. */
export interface AuditEvent {
  id: string;
  entityName: string;
  entityId: string;
  eventType: string;
  occurredAt: string;
  actorId?: string;
  actorLogin?: string;
  actorRole?: string;
  sessionId?: string;
  payload?: PlainObject;
  correlationId?: string;
  interactionId?: string;
  causationId?: string;
  origin?: string;
  module?: string;
  aggregateId?: string;
  outcome?: AuditOutcome;
  before?: PlainObject;
  after?: PlainObject;
  diff?: PlainObject;
  /** Place of the entry in the stream of its entity, as decimal text; the repository numbers it. */
  revision?: string;
  baseRevision?: string;
  newRevision?: string;
  syncStatus?: string;
  metadata?: PlainObject;
  sensitivity?: AuditSensitivity;
  retentionClass?: AuditRetentionClass;
}

export interface AuditActor {
  id: string;
  login?: string | undefined;
  role?: string | undefined;
  sessionId?: string | undefined;
}

type ActorField = 'actorId' | 'actorLogin' | 'actorRole' | 'sessionId';

export type AuditCaptureInput = Omit<AuditEvent, 'id' | 'occurredAt' | ActorField> & {
  actor: AuditActor;
  occurredAt?: string;
};

/** What use cases need of the audit service; the container gives it to them. */
export interface AuditWriter {
  capture(input: AuditCaptureInput): Promise<AuditEvent>;
}
