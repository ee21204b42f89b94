/*
 * Sets the status of one appointment and turns a refusal into an answer for the caller.
 */
import { answer, refuse } from '@/lib/refusal.ts';
import type { AgendaAppointmentStatus } from '../model/appointment.ts';
import type { AgendaAppointments } from './agenda-appointments.ts';

export class ChangeAppointmentStatusUseCase {
  private readonly agenda: Pick<AgendaAppointments, 'changeAgendaAppointment'>;

  constructor(agenda: Pick<AgendaAppointments, 'changeAgendaAppointment'>) {
    this.agenda = agenda;
  }

  execute(id: string, status: AgendaAppointmentStatus) {
    return answer(async () => {
      // Works on the version stored at this moment, so other edits stay. A deleted appointment is
      // refused, not created anew.
      await this.agenda.changeAgendaAppointment(id, (stored) => {
        if (!stored) refuse('Este agendamento já foi excluído.');
        return { ...stored, status, updatedAt: new Date().toISOString() };
      });
      return {};
    });
  }
}
