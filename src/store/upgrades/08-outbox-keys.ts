/*
 * Completes two tables that syncing relies on. Outbox items get their keys in withKeys, where the
 * later keys are built from the earlier ones, and syncRecords get the times of their last success
 * or error. Keys that are already filled are kept.
 */
import { randomId } from '@/lib/ids.ts';
import { asPlainObject, isNonBlankText, type PlainObject } from '@/lib/values.ts';
import { numberOr, textOr } from './stored-values.ts';
import type { StoredRow, UpgradeTransaction } from './transaction.ts';

/**
 * The order is the priority: the first of these fields that is present in the payload names the
 * record. A payload with both clientId and animalId is therefore filed under its clientId.
 */
const ID_FIELDS = [
  'aggregateId',
  'id',
  'entityId',
  'clientId',
  'animalId',
  'encounterId',
  'productId',
  'serviceId',
  'examId',
] as const;

/** Version 8: waiting changes get the keys by which the server tells a repetition from a new change. */
export async function addOutboxKeys(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  await transaction.table('outbox').rewrite((item) => withKeys(item, now));
  await transaction.table('syncRecords').rewrite((record) => withOutcomeTimes(record, now));
}

function withKeys(item: StoredRow<'outbox'>, now: string): StoredRow<'outbox'> {
  const payload = asPlainObject(item.payload);
  const aggregateId = filledOr(item.aggregateId, () => textOr(firstPresent(payload, ID_FIELDS), 'unknown'));
  const aggregateType = filledOr(item.aggregateType, () =>
    textOr(payload['aggregateType'] ?? payload['entityName'] ?? item.type, 'unknown'),
  );
  const eventType = filledOr(item.eventType, () => textOr(item.type, 'sync.unknown'));
  // Only text counts as a revision, looked for on the item first and then in its payload.
  const baseRevision = [item.baseRevision, payload['baseRevision']].find(isNonBlankText);
  // With type 'client', id '42' and event 'client.saved' this gives 'client:42:client.saved', and
  // without a revision the idempotency key becomes 'client:42:client.saved:0'.
  const dedupeKey = filledOr(item.dedupeKey, () => `${aggregateType}:${aggregateId}:${eventType}`);
  const updatedAt = textOr(item.updatedAt, now);
  // Taken out of the spread so that an unusable stored revision cannot slip back in; the field is
  // added again only when a readable one was found.
  const { baseRevision: _unreadable, ...rest } = item;
  return {
    ...rest,
    aggregateId,
    aggregateType,
    eventType,
    ...(baseRevision === undefined ? {} : { baseRevision }),
    dedupeKey,
    idempotencyKey: filledOr(item.idempotencyKey, () => `${dedupeKey}:${baseRevision ?? 0}`),
    correlationId: filledOr(item.correlationId, () => `corr_${randomId()}`),
    nextRetryAt: filledOr(item.nextRetryAt, () => textOr(item.updatedAt ?? item.createdAt, now)),
    status: item.status === 'processed' ? 'synced' : item.status,
    updatedAt,
    createdAt: textOr(item.createdAt, updatedAt),
    retryCount: numberOr(item.retryCount, 0),
  };
}

function withOutcomeTimes(stored: StoredRow<'syncRecords'>, now: string): StoredRow<'syncRecords'> {
  const { lastSuccessAt, lastErrorAt, ...record } = stored;
  const isSynced = record.syncStatus === 'synced';
  // A record counts as failed only if it is not synced and carries an error message, so at most
  // one of the two times is derived from its last change.
  const hasFailed = !isSynced && isNonBlankText(record.errorMessage);
  const lastChange = textOr(record.updatedAt, now);
  return {
    ...record,
    ...timeField('lastSuccessAt', lastSuccessAt, isSynced ? lastChange : null),
    ...timeField('lastErrorAt', lastErrorAt, hasFailed ? lastChange : null),
  };
}

function timeField(field: 'lastSuccessAt' | 'lastErrorAt', stored: unknown, otherwise: string | null) {
  const time = isNonBlankText(stored) ? stored : otherwise;
  // Without a time the field is left out altogether instead of being stored as null.
  return time === null ? {} : { [field]: time };
}

function filledOr(value: unknown, otherwise: () => string): string {
  return isNonBlankText(value) ? value : otherwise();
}

function firstPresent(source: PlainObject, fields: readonly string[]): unknown {
  return fields.map((field) => source[field]).find((value) => value !== undefined && value !== null);
}
