import { getStoredTenantId } from '@/platform/device-values.ts';
import type { OutboxEnqueueInput } from '@/sync/model/outbox.ts';
import type { AgendaAppointment } from '../model/appointment.ts';

const AGENDA_APPOINTMENTS_AGGREGATE_TYPE = 'agendaAppointments';

/** The server takes the whole record; the list is the same for every change. */
const CHANGED_FIELDS = [
  'title',
  'type',
  'status',
  'clientId',
  'clientName',
  'animalIds',
  'animalNames',
  'startAt',
  'endAt',
  'durationMinutes',
  'location',
  'responsibleName',
  'notes',
  'encounterId',
  'originEncounterId',
  'originServiceIds',
  'updatedAt',
] as const satisfies readonly (keyof AgendaAppointment)[];

/** What the other devices are told of an appointment. A later change takes the place of one that still waits. */
export function buildAppointmentChange(record: AgendaAppointment, baseRevision: string): OutboxEnqueueInput {
  const { id, updatedAt, deletedAt } = record;
  const operation = deletedAt ? 'delete' : 'upsert';
  const tenantId = getStoredTenantId();
  const dedupeKey = `${AGENDA_APPOINTMENTS_AGGREGATE_TYPE}:${id}:${operation}`;
  return {
    type: `sync.${AGENDA_APPOINTMENTS_AGGREGATE_TYPE}.${operation}`,
    aggregateType: AGENDA_APPOINTMENTS_AGGREGATE_TYPE,
    aggregateId: id,
    eventType: operation,
    dedupeKey,
    baseRevision,
    payload: {
      record,
      ...(deletedAt && { deletedAt }),
      metadata: {
        ...(tenantId ? { tenantId } : { syncBlockedReason: 'sync_tenant_missing' }),
        clientMutationId: `${dedupeKey}:${updatedAt}`,
        changedFields: CHANGED_FIELDS,
      },
    },
  };
}
