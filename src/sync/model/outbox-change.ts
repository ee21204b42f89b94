/*
 * Prepares a change for the outbox and reads back what such a change says. `normalizeEnqueueInput`
 * fills in missing keys, completes the metadata and takes file contents out of the record, in that
 * way giving the part of a row that doesn't depend on sending. The smaller readers of event type,
 * tenant and time also serve other modules, so that stored rows and new ones are read by the same
 * rules.
 */
import { randomId } from '@/lib/ids.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { asPlainObject, firstNonBlankText, isPlainObject, type PlainObject } from '@/lib/values.ts';
import { deriveCausalSequence, positiveInteger, readRevision } from './causal-order.ts';
import type { OutboxEnqueueInput, OutboxItem, OutboxPayload } from './outbox.ts';

/** The tenant of a device that no server has told its clinic yet. */
export const DEFAULT_TENANT_ID = 'tenant-default';

/** The part of an outbox row that says what changed; the rest says how sending it went. */
export type OutboxChange = Pick<
  OutboxItem,
  | 'type'
  | 'payload'
  | 'aggregateType'
  | 'aggregateId'
  | 'eventType'
  | 'idempotencyKey'
  | 'dedupeKey'
  | 'correlationId'
  | 'baseRevision'
  | 'causalKey'
  | 'causalSequence'
  | 'replaced'
>;

export function normalizeEnqueueInput(input: OutboxEnqueueInput): OutboxChange {
  const { type, aggregateType, aggregateId, replaced } = input;
  const eventType = input.eventType || deriveOutboxEventType(type);
  // Has to run before the keys are built: the `idempotencyKey` below uses the tenant and the
  // mutation id that this step puts into the metadata.
  const payload = identifyPayload(input, eventType);
  const { clientMutationId, tenantId } = payload.metadata;
  const operation = eventType.includes('delete') ? 'delete' : 'upsert';
  const baseRevision = readRevision(input.baseRevision);
  const causalSequence = positiveInteger(input.causalSequence) ?? deriveCausalSequence(baseRevision, payload);
  // Keys from the caller stand. Otherwise two updates of client "c1" share the `dedupeKey`
  // "clients:c1:update", while their idempotency keys differ by the mutation id, which ends in a
  // random part unless the payload brought its own.
  return {
    type,
    payload,
    aggregateType,
    aggregateId,
    eventType,
    dedupeKey: input.dedupeKey || [aggregateType, aggregateId, eventType].join(':'),
    idempotencyKey:
      input.idempotencyKey || [tenantId, aggregateType, aggregateId, operation, clientMutationId].join(':'),
    correlationId: input.correlationId || randomId(),
    causalKey: input.causalKey || `${aggregateType}:${aggregateId}`,
    ...presentFields({ baseRevision, causalSequence }),
    ...(replaced !== undefined && { replaced }),
  };
}

export function deriveOutboxEventType(type: string): string {
  const lowerCased = type.toLowerCase();
  // The order of this list decides, not the position in the text: a type that contains both
  // "update" and "create" reads as 'create'. "sync.client.save" contains none of the three and
  // gives 'upsert'.
  return ['create', 'delete', 'update'].find((operation) => lowerCased.includes(operation)) ?? 'upsert';
}

export function resolvePayloadTenantId(payload: OutboxPayload): string {
  const { metadata, record } = payload;
  // The metadata comes first because `identifyPayload` writes the resolved tenant there; a payload
  // that was prepared once therefore keeps its tenant when it is read again.
  return (
    firstNonBlankText(
      asPlainObject(metadata)['tenantId'],
      asPlainObject(record)['tenantId'],
      payload['tenantId'],
    ) || DEFAULT_TENANT_ID
  );
}

/** When the record was last changed; empty where the writer did not say. */
export function readOutboxRecordUpdatedAt(payload: OutboxPayload): string {
  // The payload's own field serves rows that carry the record's fields directly. Values that
  // aren't strings are passed over, so a time stored as a number reads as empty.
  const times = [asPlainObject(payload.record)['updatedAt'], payload['updatedAt']];
  return times.find((time) => typeof time === 'string') ?? '';
}

/** The picture or file itself travels through the upload queues. */
export function withoutLocalAttachmentContent(record: PlainObject): PlainObject {
  // Gives a new object in either case, so callers may add fields to the result without touching
  // the record. `attachments` that isn't a list is left as it is.
  const { attachments } = record;
  return Array.isArray(attachments)
    ? { ...record, attachments: attachments.map(withoutLocalContent) }
    : { ...record };
}

function identifyPayload(
  { payload = {}, aggregateType, aggregateId }: OutboxEnqueueInput,
  eventType: string,
) {
  const metadata = asPlainObject(payload.metadata);
  // The stripped record and the completed metadata must come after `...payload`, which would
  // otherwise put the originals back.
  return {
    ...payload,
    ...(isPlainObject(payload.record) ? { record: withoutFileContent(payload.record) } : {}),
    metadata: {
      ...metadata,
      clientMutationId:
        firstNonBlankText(metadata['clientMutationId']) ||
        [aggregateType, aggregateId, eventType, randomId()].join(':'),
      tenantId: resolvePayloadTenantId(payload),
    },
  };
}

function withoutFileContent(record: PlainObject): PlainObject {
  // On top of the attachments, a record may hold one picture directly in `photo`; it loses the
  // same two fields.
  const { photo } = record;
  const stripped = withoutLocalAttachmentContent(record);
  return isPlainObject(photo) ? { ...stripped, photo: withoutLocalContent(photo) } : stripped;
}

function withoutLocalContent(file: unknown): unknown {
  if (!isPlainObject(file)) return file;
  // Only the copy loses these fields: the caller's object keeps its content, and name, id and
  // other details still travel with the change.
  const { content: _content, localBlobKey: _localBlobKey, ...rest } = file;
  return rest;
}
