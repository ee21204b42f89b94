/*
 * Handles the sync exchanges with the server: asking for its status, pushing events and pulling a
 * page of changes. Outgoing events are checked and page sizes bounded before the request layer is
 * called. Status and pull replies pass through readers, whereas a push reply is handed back raw,
 * so its caller must judge it. The pull cursor isn't kept here; the caller passes it in with each
 * request.
 */
import { isPlainObject, type PlainObject } from '@/lib/values.ts';
import type { SyncEventEnvelope } from '@/sync/model/envelope.ts';
import { validateSyncEventEnvelope } from '@/sync/model/envelope-check.ts';
import type { SyncStatusReport } from '@/sync/model/server.ts';
import {
  readPullReply,
  readStatusReport,
  type SyncPullRequest,
  type SyncPullResponse,
} from '@/sync/model/server-replies.ts';
import { postToSyncApi, requestSyncApi } from './request.ts';

export const PULL_PAGE_LIMIT_MAX = 25;

export async function fetchSyncStatus(): Promise<SyncStatusReport> {
  return readStatusReport(await requestSyncApi('/sync/status'));
}

export interface SyncPushRequest {
  events: readonly SyncEventEnvelope[];
}

/**
 * Sends changes and gives the server's reply as it came. `prepare` completes each envelope just before it
 * leaves: attachments may have reached the server since their encounter was queued.
 */
export async function pushSyncEvents(
  { events }: SyncPushRequest,
  prepare: (envelope: SyncEventEnvelope) => Promise<SyncEventEnvelope>,
): Promise<PlainObject> {
  // The envelopes are prepared concurrently but keep their order. If one preparation rejects,
  // nothing is sent. The check has to follow, since it must see the events as they will leave.
  const payload = { events: await Promise.all(events.map(prepare)) };
  const problem = validateSyncPushPayload(payload);
  if (problem !== null) throw new Error(`Envelope de sincronização inválido: ${problem}`);
  // A 409 resolves with its body instead of throwing. `undefined` selects the default sync base.
  return postToSyncApi('/sync/push', payload, undefined, { allowStatuses: [409] });
}

/** Null, or what is wrong with the first faulty event. */
export function validateSyncPushPayload(payload: unknown): string | null {
  if (!isPlainObject(payload)) return 'payload de sync deve ser um objeto';
  const { events } = payload;
  if (!Array.isArray(events)) return 'events deve ser array';
  if (events.length === 0) return 'events não pode ser vazio';
  // Stops at the first fault and names its position counted from zero, as in `events[0]: …`.
  for (const [index, event] of events.entries()) {
    const problem = validateSyncEventEnvelope(event);
    if (problem !== null) return `events[${index}]: ${problem}`;
  }
  return null;
}

export async function pullSyncEvents(request: SyncPullRequest): Promise<SyncPullResponse> {
  return readPullReply(
    await postToSyncApi('/sync/pull', { ...request, limit: clampPullLimit(request.limit) }),
  );
}

/**
 * The maximum doubles as the fallback for unusable values. The test for at least 1 comes before
 * the truncation, so 0.5 gives 25 and never 0; `Infinity` isn't finite and gives 25 as well.
 */
export function clampPullLimit(value: unknown): number {
  const limit = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  const isUsable = typeof limit === 'number' && Number.isFinite(limit) && limit >= 1;
  return isUsable ? Math.min(Math.trunc(limit), PULL_PAGE_LIMIT_MAX) : PULL_PAGE_LIMIT_MAX;
}
