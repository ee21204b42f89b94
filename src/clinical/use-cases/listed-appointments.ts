import { textOr } from '@/lib/stored-values.ts';
import type { Stores } from '@/store/types.ts';
import { type AgendaAppointment, normalizeAgendaAppointments } from '../model/appointment.ts';

const AGENDA_APPOINTMENTS_KEY = 'agenda:appointments';

export type AgendaValues = Pick<Stores['appStateKV'], 'get' | 'put'>;

export interface ListedAppointments {
  list(): AgendaAppointment[];
  getById(id: string): Promise<AgendaAppointment | undefined>;
  upsert(appointment: AgendaAppointment): Promise<void>;
}

/** In order of time. */
export async function listAppointments(values: AgendaValues): Promise<AgendaAppointment[]> {
  return normalizeAgendaAppointments(await values.get(AGENDA_APPOINTMENTS_KEY));
}

/**
 * All appointments lie in one value: however many change, it is read and written once, as it holds those of ten years.
 * To be called in a transaction. Gives the list as it then is.
 */
export async function changeListed(
  values: AgendaValues,
  change: (listed: ListedAppointments) => Promise<unknown>,
): Promise<AgendaAppointment[]> {
  const before = await listAppointments(values);
  const listed = new Map(before.map((appointment) => [appointment.id, appointment]));
  let isChanged = false;
  await change({
    list: () => [...listed.values()],
    getById: async (id) => listed.get(id),
    async upsert({ deletedAt, ...appointment }) {
      isChanged = true;
      if (!deletedAt) listed.set(appointment.id, appointment);
      else if (listed.delete(appointment.id)) await values.put(keyOfDeletion(appointment.id), deletedAt);
    },
  });
  if (!isChanged) return before;
  const after = normalizeAgendaAppointments([...listed.values()]);
  await values.put(AGENDA_APPOINTMENTS_KEY, after);
  return after;
}

/** A deleted appointment leaves the list. Without its time, whatever somebody sent before they knew would bring it back. */
export async function readDeletionTime(values: AgendaValues, id: string): Promise<string> {
  return textOr(await values.get(keyOfDeletion(id)));
}

function keyOfDeletion(id: string): string {
  return `agenda:deleted:${id}`;
}
