/*
 * Turns one untrusted pushed value into a flat event, or into a text that names the first problem
 * found. Nothing is thrown for a bad field, so one faulty event can be answered like the others.
 */
import { isNonBlankText, isPlainObject, type PlainObject, storedFields } from '@/lib/values.ts';

/** One change that a device pushed. */
export interface PushedEvent {
  idempotencyKey: string;
  tenantId: string;
  type: string;
  id: string;
  operation: 'upsert' | 'delete';
  baseRevision: string | null;
  record: PlainObject;
  updatedAt: string;
  /**
   * Passed on as it came: unlike the fields above, it isn't checked.
   */
  deletedAt: unknown;
}

/**
 * The shape that a device should send. It only names the fields for the compiler; the checks in
 * `readEvent` establish what they really hold.
 */
interface Envelope {
  idempotencyKey: string;
  tenantId: string;
  aggregate: { type: string; id: string };
  operation: string;
  baseRevision: string | null;
  payload: { record: PlainObject; deletedAt: string | null };
}

/** The event, or what is wrong with it. */
export function readEvent(value: unknown): PushedEvent | string {
  const envelope = storedFields<Envelope>(value);
  const { idempotencyKey, tenantId, operation, baseRevision } = envelope;
  const { type, id } = storedFields<Envelope['aggregate']>(envelope.aggregate);
  const { record, deletedAt } = storedFields<Envelope['payload']>(envelope.payload);
  if (!isNonBlankText(idempotencyKey)) return 'idempotencyKey ausente';
  if (!isNonBlankText(tenantId)) return 'tenantId ausente';
  if (!isNonBlankText(type)) return 'aggregate.type ausente';
  if (!isNonBlankText(id)) return 'aggregate.id ausente';
  if (operation !== 'upsert' && operation !== 'delete') return 'operation deve ser upsert ou delete';
  if (!isPlainObject(record)) return 'payload.record ausente';
  // The record is stored under the envelope's id, so a different one inside would give it two
  // identities.
  if (record['id'] !== id) return 'payload.record.id deve coincidir com aggregate.id';
  const updatedAt = record['updatedAt'];
  if (!isNonBlankText(updatedAt) || Number.isNaN(Date.parse(updatedAt))) {
    return 'payload.record.updatedAt deve ser uma data válida';
  }
  // A blank base revision becomes null, and ` 7 ` becomes `7`.
  return {
    idempotencyKey,
    tenantId,
    type,
    id,
    operation,
    baseRevision: isNonBlankText(baseRevision) ? baseRevision.trim() : null,
    record,
    updatedAt,
    deletedAt,
  };
}
