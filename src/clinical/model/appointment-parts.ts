import { listCrossedTexts, type RecordParts } from '@/sync/model/record-parts.ts';
import { stampJoinedPart } from '@/sync/model/version-stamps.ts';
import type { AgendaAppointment } from './appointment.ts';

/** The office may move a visit while the vet in the stable notes that the client has confirmed it. */
export const APPOINTMENT_PARTS: RecordParts = {
  entries: [],
  // Both notes stay: nobody has to choose between them.
  texts: [],
  together: [
    ['clientId', 'clientName', 'animalIds', 'animalNames'],
    ['originEncounterId', 'originServiceIds'],
  ],
  // Two devices that schedule the return of one visit make it under one id.
  everStamped: ['startAt'],
};

interface AppointmentVersions {
  own: AgendaAppointment;
  servers: AgendaAppointment;
}

export function completeAppointment(
  merged: AgendaAppointment,
  versions: AppointmentVersions,
): AgendaAppointment {
  const { startAt, endAt, durationMinutes } = merged;
  const end = new Date(Date.parse(startAt) + durationMinutes * 60_000);
  const isTimed = endAt !== null && !Number.isNaN(end.getTime());
  return { ...keepBothNotes(merged, versions), ...(isTimed && { endAt: end.toISOString() }) };
}

function keepBothNotes(merged: AgendaAppointment, { own, servers }: AppointmentVersions): AgendaAppointment {
  const { fieldHlc = {} } = merged;
  const isCrossed = listCrossedTexts(own, servers, { ...APPOINTMENT_PARTS, texts: ['notes'] }).length > 0;
  if (!isCrossed) return merged;
  const [shorter, longer] = inOrder(own.notes, servers.notes);
  return {
    ...merged,
    notes: longer.includes(shorter) ? longer : `${longer}\n${shorter}`,
    fieldHlc: stampJoinedPart(fieldHlc, 'notes'),
  };
}

function inOrder(first: string, second: string): [shorter: string, longer: string] {
  const isFirst = first.length < second.length || (first.length === second.length && first < second);
  return isFirst ? [first, second] : [second, first];
}
