import type { TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import { type AgendaAppointment, findEarlierVersion } from '../model/appointment.ts';
import {
  type AgendaValues,
  changeListed,
  type ListedAppointments,
  listAppointments,
} from './listed-appointments.ts';

export interface AgendaAppointmentsDependencies {
  values: AgendaValues;
  writerTo(listed: ListedAppointments): RecordWriter<AgendaAppointment>;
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
  loadAgendaAppointments(): Promise<AgendaAppointment[]> {
    return listAppointments(this.deps.values);
  }

  /**
   * Makes the appointment from the one that is stored now, if any: what others changed meanwhile stays. Gives the list
   * as it then is.
   */
  changeAgendaAppointment(
    id: string,
    change: (stored: AgendaAppointment | undefined) => AgendaAppointment,
  ): Promise<AgendaAppointment[]> {
    return this.write(async (writer, listed) => {
      const changed = change(listed.find((appointment) => appointment.id === id));
      const earlier = findEarlierVersion(listed, changed) ?? changed;
      await writer.change(earlier.id, (stored) => ({
        ...stored,
        ...changed,
        id: earlier.id,
        createdAt: earlier.createdAt,
        ...(stored?.deletedAt && { deletedAt: null }),
      }));
    });
  }

  /** For a client that was entered twice. */
  async moveAppointments(
    sourceId: string,
    { id: clientId, name: clientName }: { readonly id: string; readonly name: string },
  ): Promise<number> {
    let count = 0;
    await this.write(async (writer, listed) => {
      const moved = listed.filter(
        (appointment) =>
          appointment.clientId === sourceId &&
          (clientId !== sourceId || appointment.clientName !== clientName),
      );
      count = moved.length;
      for (const { id } of moved)
        await writer.carryOver(id, (stored) => ({ ...stored, clientId, clientName }));
    });
    return count;
  }

  /** Gives the list as it then is. */
  deleteAgendaAppointment(id: string): Promise<AgendaAppointment[]> {
    return this.write(async (writer, listed) => {
      if (!listed.some((appointment) => appointment.id === id)) return;
      await writer.change(id, (stored) => {
        if (!stored) throw new Error('The appointment vanished from its own list.');
        const deletedAt = timeOfEdit(stored);
        return { ...stored, updatedAt: deletedAt, deletedAt };
      });
    });
  }

  private write(
    change: (writer: RecordWriter<AgendaAppointment>, listed: readonly AgendaAppointment[]) => Promise<void>,
  ): Promise<AgendaAppointment[]> {
    const { values, writerTo, transaction } = this.deps;
    return transaction.run(() => changeListed(values, (listed) => change(writerTo(listed), listed.list())));
  }
}
