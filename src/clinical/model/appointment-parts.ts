import { joinAnimals } from '@/encounters/domain/model/joined-animals.ts';
import { listCrossedTexts, type RecordParts } from '@/sync/model/record-parts.ts';
import { stampJoinedPart } from '@/sync/model/version-stamps.ts';
import { titleOf } from './agenda.ts';
import type { AgendaAppointment, AppointmentDetails } from './appointment.ts';

/** The office may move a visit while the vet in the stable notes that the client has confirmed it. */
export const APPOINTMENT_PARTS: RecordParts = {
  entries: ['animalIds'],
  // Both notes stay: nobody has to choose between them.
  texts: [],
  together: [
    ['clientId', 'clientName'],
    ['animalIds', 'animalNames'],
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
  const sides = [versions.servers, versions.own];
  const joined = joinBookedAnimals(keepBothNotes(merged, versions), sides);
  return { ...joined, title: titleOf(joined, sides), ...(isTimed && { endAt: end.toISOString() }) };
}

/** Those of both versions, unless one of them books another client: a stranger's horse would be expected. */
export function joinBookedAnimals<
  Visit extends Pick<AppointmentDetails, 'clientId' | 'animalIds' | 'animalNames'>,
>(merged: Visit, versions: readonly Visit[]): Visit {
  const { animalIds, animalNames } = versions.find(({ clientId }) => clientId === merged.clientId) ?? merged;
  // One that was entered twice keeps the animals under its other name.
  const isOneClient = versions.every(
    (version) =>
      version.clientId === merged.clientId || version.animalIds.some((id) => animalIds.includes(id)),
  );
  return isOneClient ? joinAnimals(merged, versions) : { ...merged, animalIds, animalNames };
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
