/*
 * Holds one field clock for the whole module. It is null until the setter is called, and each call
 * replaces the clock before it.
 */
import type { AuditWriter } from '@/audit/model/event.ts';
import { createId } from '@/lib/ids.ts';
import { asPlainObject, isPlainObject } from '@/lib/values.ts';
import type { FieldClock } from '@/platform/clock.ts';
import { getStoredTenantId, setStoredTenantId } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';
import { alignCausalOrder } from '../model/causal-order.ts';
import { normalizeLegacyOutboxItem } from '../model/legacy-outbox-item.ts';
import { readNamedOutboxEvent } from '../model/named-outbox-event.ts';
import type {
  OutboxEnqueueInput,
  OutboxFailureKind,
  OutboxItem,
  OutboxPayload,
  OutboxWriter,
} from '../model/outbox.ts';
import {
  createOutboxChange,
  DEFAULT_TENANT_ID,
  type OutboxChange,
  resolvePayloadTenantId,
} from '../model/outbox-change.ts';
import { computeOutboxRetryDelay, MAX_RETRY_ATTEMPTS } from '../model/outbox-retry.ts';
import { reuseOutboxItem, withoutOutcome } from '../model/outbox-reuse.ts';
import { byEnqueueOrder, holdsSentContent } from './enqueue-order.ts';

/**
 * 300,000 ms are five minutes.
 */
const STALE_PROCESSING_MS = 300_000;
const STALE_PROCESSING_MESSAGE = 'Item reencaminhado após expiração do estado processing.';

/**
 * Belongs to this module alone: the variable of the same name in `outbox/outbox-clock.ts` has its
 * own setter and is not changed from here.
 */
let outboxHlcClock: FieldClock | null = null;

/**
 * Passing null takes the clock away again.
 */
export function setOutboxHlcClock(clock: FieldClock | null): void {
  outboxHlcClock = clock;
}
