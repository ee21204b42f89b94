import { isNonBlankText, type PlainObject } from '@/lib/values.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import { type AgendaAppointment, normalizeAgendaAppointments } from '../model/appointment.ts';
import { buildAppointmentChange } from './appointment-change.ts';
import { readPulledAppointment } from './pulled-appointment.ts';

const AGENDA_APPOINTMENTS_KEY = 'agenda:appointments';

export interface AgendaAppointmentsDependencies {
  values: Pick<Stores['appStateKV'], 'get' | 'put'>;
  outbox: OutboxWriter;
  transaction: TransactionRunner;
}

/**
 * The clinic's appointments, the whole list as one stored value. Each write reads and writes the list in one
 * transaction, and the database runs these one after the other, those of other windows included: two writes at
 * once would otherwise lose one of them.
 */
export class AgendaAppointments {
  private readonly deps: AgendaAppointmentsDependencies;

  constructor(deps: AgendaAppointmentsDependencies) {
    this.deps = deps;
  }

  /** In order of time. */
  async loadAgendaAppointments(): Promise<AgendaAppointment[]> {
    return normalizeAgendaAppointments(await this.deps.values.get(AGENDA_APPOINTMENTS_KEY));
  }

  /**
   * Makes the appointment from the one that is stored now, if any: what others changed meanwhile stays. Gives the list
   * as it then is.
   */
  async changeAgendaAppointment(
    id: string,
    change: (stored: AgendaAppointment | undefined) => AgendaAppointment,
  ): Promise<AgendaAppointment[]> {
    return this.deps.transaction.run(async () => {
      const stored = await this.loadAgendaAppointments();
      const changed = change(stored.find((appointment) => appointment.id === id));
      const earlier = findEarlierVersion(stored, changed);
      const saved = laterVersion(earlier, changed);
      saved.updatedAt = timeOfEdit(earlier, saved.updatedAt);
      await this.deps.outbox.enqueue(buildAppointmentChange('upsert', saved));
      return this.saveAgendaAppointments(put(stored, saved, earlier));
    });
  }

  /** For a client that was entered twice. One writing for all: a stud has hundreds. */
  async moveAppointments(
    sourceId: string,
    { id: clientId, name: clientName }: { readonly id: string; readonly name: string },
  ): Promise<number> {
    return this.deps.transaction.run(async () => {
      const stored = await this.loadAgendaAppointments();
      const others = stored.filter((appointment) => appointment.clientId !== sourceId);
      const moved = stored
        .filter((appointment) => appointment.clientId === sourceId)
        .map((appointment) => ({
          ...appointment,
          clientId,
          clientName,
          updatedAt: timeOfEdit(appointment),
        }));
      for (const appointment of moved) {
        await this.deps.outbox.enqueue(buildAppointmentChange('upsert', appointment));
      }
      if (moved.length > 0) await this.saveAgendaAppointments([...others, ...moved]);
      return moved.length;
    });
  }

  /** Gives the list as it then is. What another device deleted is not sent back to it. */
  async deleteAgendaAppointment(
    id: string,
    { source = 'local' }: { source?: 'local' | 'remote' } = {},
  ): Promise<AgendaAppointment[]> {
    return this.deps.transaction.run(async () => {
      const stored = await this.loadAgendaAppointments();
      const deleted = stored.find((appointment) => appointment.id === id);
      if (!deleted) return stored;
      if (source === 'local') {
        const deletedAt = timeOfEdit(deleted);
        const record = { ...deleted, updatedAt: deletedAt, deletedAt };
        await this.deps.outbox.enqueue(buildAppointmentChange('delete', record));
      }
      return this.saveAgendaAppointments(stored.filter((appointment) => appointment.id !== id));
    });
  }

  /**
   * Takes over the appointments of another device unless those stored here are newer. One writing for all: the
   * list holds the appointments of ten years, and a first sync brings them in pages.
   */
  async applyRemoteAgendaAppointmentRecords(records: readonly PlainObject[]): Promise<void> {
    await this.deps.transaction.run(async () => {
      const stored = await this.loadAgendaAppointments();
      const changed = records.reduce(takeOver, stored);
      if (changed !== stored) await this.saveAgendaAppointments(changed);
    });
  }

  private async saveAgendaAppointments(appointments: AgendaAppointment[]): Promise<AgendaAppointment[]> {
    const list = normalizeAgendaAppointments(appointments);
    await this.deps.values.put(AGENDA_APPOINTMENTS_KEY, list);
    return list;
  }
}

function takeOver(stored: AgendaAppointment[], record: PlainObject): AgendaAppointment[] {
  if (!isNonBlankText(record['id'])) return stored;
  const pulled = readPulledAppointment(record);
  const earlier = findEarlierVersion(stored, pulled);
  if (earlier && earlier.updatedAt > pulled.updatedAt) return stored;
  return isNonBlankText(record['deletedAt'])
    ? stored.filter(({ id }) => id !== pulled.id)
    : put(stored, pulled, earlier);
}

function put(
  stored: readonly AgendaAppointment[],
  appointment: AgendaAppointment,
  earlier: AgendaAppointment | undefined,
): AgendaAppointment[] {
  const saved = laterVersion(earlier, appointment);
  return earlier ? stored.map((entry) => (entry === earlier ? saved : entry)) : [...stored, saved];
}

function laterVersion(earlier: AgendaAppointment | undefined, appointment: AgendaAppointment) {
  const { id, createdAt } = earlier ?? appointment;
  return { ...earlier, ...appointment, id, createdAt };
}

/** An encounter has one return visit: scheduled anew, here or on another device, it comes with another id. */
function findEarlierVersion(
  stored: readonly AgendaAppointment[],
  { id, originEncounterId }: AgendaAppointment,
): AgendaAppointment | undefined {
  const isSameReturn = (appointment: AgendaAppointment) =>
    Boolean(originEncounterId) && appointment.originEncounterId === originEncounterId;
  return stored.find(isSameReturn) ?? stored.find((appointment) => appointment.id === id);
}
