/*
 * Checks an event against the form that the server takes, before anything is sent. A table of
 * rules is gone through from top to bottom, and the message of the first broken rule is the
 * answer. Each rule names its field by a path, which is looked up in the event just before the
 * check.
 */
import { asPlainObject, isNonBlankText, type PlainObject } from '@/lib/values.ts';

/**
 * The check also gets the whole event, for rules that depend on a second field: the record's id
 * must equal the aggregate's, and deletedAt counts only for a delete.
 */
type Rule = readonly [field: string, isMet: (value: unknown, event: PlainObject) => boolean, problem: string];

/** In this order: the first one that fails is reported. */
const RULES: readonly Rule[] = [
  ['schemaVersion', (version) => version === 1, 'schemaVersion deve ser 1'],
  ['operationId', isNonBlankText, 'operationId ausente'],
  ['idempotencyKey', isNonBlankText, 'idempotencyKey ausente'],
  ['correlationId', isNonBlankText, 'correlationId ausente'],
  ['tenantId', isNonBlankText, 'tenantId ausente'],
  ['actor', isStructured, 'actor ausente'],
  ['actor.deviceId', isNonBlankText, 'actor.deviceId ausente'],
  ['aggregate', isStructured, 'aggregate ausente'],
  ['aggregate.type', isNonBlankText, 'aggregate.type ausente'],
  ['aggregate.id', isNonBlankText, 'aggregate.id ausente'],
  ['operation', isOperation, 'operation deve ser upsert ou delete'],
  ['payload', isStructured, 'payload ausente'],
  ['payload.record', isStructured, 'payload.record ausente'],
  ['payload.record.id', isNonBlankText, 'payload.record.id ausente'],
  [
    'payload.record.id',
    (id, event) => id === readField(event, 'aggregate.id'),
    'payload.record.id deve coincidir com aggregate.id',
  ],
  ['payload.record.updatedAt', isDate, 'payload.record.updatedAt deve ser uma data válida'],
  ['payload.changedFields', Array.isArray, 'payload.changedFields deve ser array'],
  [
    'payload.deletedAt',
    (deletedAt, event) => event['operation'] !== 'delete' || isDate(deletedAt),
    'payload.deletedAt deve ser uma data válida em delete',
  ],
  ['occurredAt', isDate, 'occurredAt deve ser uma data válida'],
  ['sentAt', isDate, 'sentAt deve ser uma data válida'],
  ['sync', isStructured, 'sync ausente'],
  ['sync.trigger', isNonBlankText, 'sync.trigger ausente'],
  ['sync.attempt', isAttempt, 'sync.attempt deve ser inteiro positivo'],
];

/** Null for an event that the server can take, else what is wrong with it. */
export function validateSyncEventEnvelope(value: unknown): string | null {
  if (!isStructured(value)) return 'evento deve ser um objeto';
  const event = asPlainObject(value);
  // Stops at the first failure, so parents have to stand before their fields in the table: without
  // an actor the answer is "actor ausente", not that its deviceId is missing.
  const broken = RULES.find(([field, isMet]) => !isMet(readField(event, field), event));
  return broken ? broken[2] : null;
}

/**
 * Goes down one name at a time: "payload.record.id" reads payload, then record in it, then id in
 * that.
 */
function readField(event: PlainObject, path: string): unknown {
  return path.split('.').reduce<unknown>((value, field) => asPlainObject(value)[field], event);
}

/**
 * Null has to be ruled out by hand, since its type is "object" too. Arrays pass.
 */
function isStructured(value: unknown): boolean {
  return typeof value === 'object' && value !== null;
}

function isOperation(value: unknown): boolean {
  return value === 'upsert' || value === 'delete';
}

/**
 * Only text will do: a number of milliseconds is refused, and so is a Date object.
 */
function isDate(value: unknown): boolean {
  return isNonBlankText(value) && !Number.isNaN(Date.parse(value));
}

/**
 * Counting starts at 1, so 0 and 1.5 fail, and so does the text "1", as isInteger converts
 * nothing.
 */
function isAttempt(value: unknown): boolean {
  return Number.isInteger(value) && Number(value) >= 1;
}
