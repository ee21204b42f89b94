/*
 * Turns one edit of a stay into an outbox entry. The edit gets its name by comparing the stay with
 * its stored version, and the stay gets the next revision number. The count has to run before the
 * entry is built, because the entry takes its idempotency key and causal sequence from the
 * revision number it finds on the stay.
 */
import type { OutboxEnqueueInput } from '@/sync/model/outbox.ts';
import { HOSPITALIZATION_SCHEMA_VERSION, type Hospitalization } from './hospitalization-record.ts';

type StayChange =
  | ('admit' | 'update' | 'discharge' | 'vitals_recorded' | 'note_added')
  | ('task_added' | 'task_completed' | 'task_updated' | 'task_cancelled');

/** Under which name the server learns of a change, by what it did to the stay. */
export function nameStayChange(stay: Hospitalization, stored: Hospitalization | undefined): StayChange {
  if (!stored) return 'admit';
  // The order of the checks decides: an edit that both changes the discharge date and adds a note
  // is named a discharge.
  if (stay.dischargedAt !== stored.dischargedAt) return 'discharge';
  if (stay.vitalSigns.length > stored.vitalSigns.length) return 'vitals_recorded';
  if (stay.clinicalNotes.length > stored.clinicalNotes.length) return 'note_added';
  if (stay.treatmentTasks.length > stored.treatmentTasks.length) return 'task_added';
  // Tasks are compared by identity and place, so an edit must keep untouched tasks as the same
  // objects in the same order. A rebuilt task with equal contents counts as changed.
  const changed = stay.treatmentTasks.find((task, place) => task !== stored.treatmentTasks[place]);
  if (!changed) return 'update';
  if (changed.status === 'completed') return 'task_completed';
  return changed.status === 'cancelled' ? 'task_cancelled' : 'task_updated';
}

/** A stay counts its changes. */
export function countStayChange(
  stay: Hospitalization,
  stored: Hospitalization | undefined,
  clinicId: string | null,
): Hospitalization {
  return {
    ...stay,
    ...(clinicId && { tenantId: stay.tenantId ?? clinicId }),
    revisionNumber: (stored?.revisionNumber ?? 0) + 1,
    ...(stay.dischargedAt !== stored?.dischargedAt && { syncStatus: 'pending_discharge' }),
  };
}

/** The server takes the changes of a stay in the order of its own count. */
export function buildStayChange(
  change: StayChange,
  stay: Hospitalization,
  baseRevision: string,
): OutboxEnqueueInput {
  const { id, revisionNumber } = stay;
  return {
    type: `sync.hospitalizations.${change}`,
    aggregateType: 'hospitalizations',
    aggregateId: id,
    eventType: `hospitalizations.${change}`,
    idempotencyKey: `${change}:${id}:${revisionNumber}`,
    dedupeKey: `hospitalizations:${id}:${change}`,
    causalKey: id,
    causalSequence: revisionNumber,
    baseRevision,
    payload: { record: stay, module: 'internacao', schemaVersion: HOSPITALIZATION_SCHEMA_VERSION },
  };
}
