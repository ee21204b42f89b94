import { nonBlankOrAbsent, presentFields, readRecords, textOr, textOrAbsent } from '@/lib/stored-values.ts';
import { isPlainObject, type PlainObject } from '@/lib/values.ts';
import type { SyncDispatchOutcome } from './dispatch.ts';
import type { OutboxItem } from './outbox.ts';

/** Complaints about the event itself, ours or echoed by the server: the same event would fail for ever. */
const FAULTY_EVENT = new RegExp(
  [
    'Envelope de sincronização inválido',
    String.raw`events\[\d+\]:`,
    '(operationId|idempotencyKey|correlationId|tenantId|payload\\.record|aggregate\\.type|aggregate\\.id) ausente',
    'payload\\.record deve ser objeto',
  ].join('|'),
  'i',
);

const UNREACHABLE =
  /failed to fetch|networkerror|network request failed|load failed|fetch failed|the operation was aborted|timed? ?out|net::|ERR_/i;

/** Somebody else answered, or the server before it knew the device: neither has looked at the change. */
const UNJUDGED = /^HTTP (401|502|503|504) em /;

/** What the server's reply to a push says about one of the changes sent. */
export function mapPushResultForItem(item: OutboxItem, reply: PlainObject): SyncDispatchOutcome {
  const accepted = findResult(reply['accepted'], item);
  if (accepted) {
    return {
      kind: 'success',
      ...presentFields({ remoteRevision: textOrAbsent(accepted['remoteRevision']) }),
      canonicalEncounterNumber: nonBlankOrAbsent(accepted['canonicalEncounterNumber']) ?? null,
    };
  }
  const rejected = findResult(reply['rejected'], item);
  if (rejected) return readRejection(rejected);
  const { success, error } = reply;
  if (success === false && typeof error === 'string') return { kind: 'retry', error };
  return { kind: 'retry', error: `Resultado remoto ausente para ${item.aggregateType}:${item.aggregateId}.` };
}

/** A request that failed as a whole. */
export function classifySendError(failure: unknown, fallback: string): SyncDispatchOutcome {
  const message = failure instanceof Error ? failure.message : fallback;
  if (FAULTY_EVENT.test(message)) return { kind: 'permanent_failure', error: message };
  const isUnreachable = gotNoResponse(failure) || UNREACHABLE.test(message) || UNJUDGED.test(message);
  return isUnreachable ? { kind: 'unavailable', reason: message } : { kind: 'retry', error: message };
}

function findResult(results: unknown, { idempotencyKey }: OutboxItem): PlainObject | undefined {
  return readRecords(results, (result) => result).find(
    (result) => result['idempotencyKey'] === idempotencyKey,
  );
}

function readRejection({ error: reason, conflict }: PlainObject): SyncDispatchOutcome {
  const error = textOr(reason, 'Evento rejeitado pelo servidor.');
  return conflict
    ? { kind: 'conflict', error, ...parseConflictPayload(conflict) }
    : { kind: 'permanent_failure', error };
}

function parseConflictPayload(conflict: unknown) {
  if (!isPlainObject(conflict)) return {};
  const { remoteRecord, remoteRevision } = conflict;
  return {
    ...(isPlainObject(remoteRecord) && { remoteRecord }),
    ...presentFields({ remoteRevision: nonBlankOrAbsent(remoteRevision) }),
  };
}

/** Browsers word a lost connection each in its own way, but all report it as a `TypeError`. */
function gotNoResponse(failure: unknown): boolean {
  if (failure instanceof TypeError) return true;
  return failure instanceof Error && (failure.name === 'AbortError' || failure.name === 'TimeoutError');
}
