import { joinAnimals } from '@/encounters/domain/model/joined-animals.ts';
import type { RecordParts } from '@/sync/model/record-parts.ts';
import { titleOf } from './agenda.ts';
import type { AgendaAppointment, AppointmentDetails } from './appointment.ts';

/** The office may move a visit while the vet in the stable notes that the client has confirmed it. */
export const APPOINTMENT_PARTS: RecordParts = {
  entries: ['animalIds'],
  texts: [],
  joinedTexts: ['notes'],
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
  const joined = joinBookedAnimals(merged, sides);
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
