/*
 * Works out which record an event is about when the writer gave no separate kind and id. Both are
 * looked up in a fixed order of places, and the result has the form that `normalizeEnqueueInput`
 * takes.
 */
import { compareInRootCollation } from '@/lib/sorting.ts';
import { asPlainObject, isNonBlankText, isPlainObject } from '@/lib/values.ts';
import type { OutboxEnqueueInput, OutboxPayload } from './outbox.ts';

const PLURALS: Readonly<Record<string, string>> = {
  client: 'clients',
  animal: 'animals',
  product: 'products',
  service: 'services',
  exam: 'exams',
};

/** For events that name their record only in the type and the payload, as "sync.client.update" does. */
export function readNamedOutboxEvent(type: string, payload: OutboxPayload = {}): OutboxEnqueueInput {
  return {
    type,
    payload,
    aggregateType: resolveAggregateTypeFromEvent(type, payload),
    aggregateId: resolveOutboxAggregateId(type, payload),
  };
}

function resolveAggregateTypeFromEvent(type: string, payload: OutboxPayload): string {
  // An `entityName` in the payload comes first, then the first part of the type that isn't blank
  // once a leading "sync." is gone. "sync.client.update" leaves "client", which becomes "clients";
  // a type of just "sync." ends as "generic".
  const named = [payload['entityName'], ...type.replace(/^sync\./i, '').split('.')].find(isNonBlankText);
  const aggregateType = (named ?? 'generic').trim().toLowerCase();
  return PLURALS[aggregateType] ?? aggregateType;
}

function resolveOutboxAggregateId(type: string, payload: OutboxPayload): string {
  const ids = [
    payload['aggregateId'],
    payload['entityId'],
    payload['id'],
    asPlainObject(payload.record)['id'],
    payload['clientId'],
    payload['animalId'],
    payload['encounterId'],
    payload['productId'],
    payload['serviceId'],
    payload['examId'],
  ];
  // The order matters: an event with both `id` and `clientId` is about the former. Without any id
  // the content stands in, so the same event with the same content gets the same aggregate id
  // again.
  return ids.find(isNonBlankText) ?? `anonymous:${type}:${stableStringify(payload)}`;
}

/** The same text for the same content, in whatever order its fields were set. */
function stableStringify(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`;
  if (!isPlainObject(value)) return JSON.stringify(value) ?? 'null';
  // Sorted by key at every level: { b: 1, a: 2 } and { a: 2, b: 1 } both give {"a":2,"b":1}. Lists
  // keep their order, since there it is part of the content.
  const entries = Object.entries(value).toSorted(([a], [b]) => compareInRootCollation(a, b));
  return `{${entries.map(([key, field]) => `${JSON.stringify(key)}:${stableStringify(field)}`).join(',')}}`;
}
