import { isNonBlankText, type PlainObject } from '@/lib/values.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import { type AgendaAppointment, normalizeAgendaAppointments } from '../model/agenda.ts';
import { buildAppointmentChange } from './appointment-change.ts';
import { readPulledAppointment } from './pulled-appointment.ts';

const AGENDA_APPOINTMENTS_KEY = 'agenda:appointments';

export interface AppointmentWriteOptions {
  /** What another device changed is not sent back to it. */
  source?: 'local' | 'remote';
}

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

  /** Gives the list as it then is. */
  async upsertAgendaAppointment(
    appointment: AgendaAppointment,
    { source = 'local' }: AppointmentWriteOptions = {},
  ): Promise<AgendaAppointment[]> {
    return this.deps.transaction.run(async () => {
      const stored = await this.loadAgendaAppointments();
      const earlier = findEarlierVersion(stored, appointment);
      const { id, createdAt } = earlier ?? appointment;
      const saved = { ...earlier, ...appointment, id, createdAt };
      if (source === 'local') await this.deps.outbox.enqueue(buildAppointmentChange('upsert', saved));
      return this.saveAgendaAppointments(
        earlier ? stored.map((entry) => (entry === earlier ? saved : entry)) : [...stored, saved],
      );
    });
  }

  /** Gives the list as it then is. */
  async deleteAgendaAppointment(
    id: string,
    { source = 'local' }: AppointmentWriteOptions = {},
  ): Promise<AgendaAppointment[]> {
    return this.deps.transaction.run(async () => {
      const stored = await this.loadAgendaAppointments();
      const deleted = stored.find((appointment) => appointment.id === id);
      if (!deleted) return stored;
      if (source === 'local') {
        const deletedAt = new Date().toISOString();
        const record = { ...deleted, updatedAt: deletedAt, deletedAt };
        await this.deps.outbox.enqueue(buildAppointmentChange('delete', record));
      }
      return this.saveAgendaAppointments(stored.filter((appointment) => appointment.id !== id));
    });
  }

  /** Takes over the appointment of another device unless the one stored here is newer. */
  async applyRemoteAgendaAppointmentRecord(record: PlainObject): Promise<void> {
    if (!isNonBlankText(record['id'])) return;
    const pulled = readPulledAppointment(record);
    await this.deps.transaction.run(async () => {
      const earlier = findEarlierVersion(await this.loadAgendaAppointments(), pulled);
      if (earlier && earlier.updatedAt > pulled.updatedAt) return;
      if (isNonBlankText(record['deletedAt'])) {
        await this.deleteAgendaAppointment(pulled.id, { source: 'remote' });
      } else await this.upsertAgendaAppointment(pulled, { source: 'remote' });
    });
  }

  private async saveAgendaAppointments(appointments: AgendaAppointment[]): Promise<AgendaAppointment[]> {
    const list = normalizeAgendaAppointments(appointments);
    await this.deps.values.put(AGENDA_APPOINTMENTS_KEY, list);
    return list;
  }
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
