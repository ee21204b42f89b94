import { createId } from '@/lib/ids.ts';
import { answer, refuseErrors } from '@/lib/refusal.ts';
import { pickFields } from '@/lib/values.ts';
import {
  type AppointmentForm,
  appointmentToForm,
  buildAgendaAppointment,
  validateAppointmentForm,
} from '../model/agenda.ts';
import type { AgendaAppointments } from './agenda-appointments.ts';

export interface SaveAppointmentInput {
  /** None for a new appointment. */
  id?: string | undefined;
  /** As the user sees it. */
  form: AppointmentForm;
  /** What was typed. */
  changes: Partial<AppointmentForm>;
}

/**
 * One half of each version would book a stranger's horse, or an hour that nobody agreed on: whoever moves the visit to
 * Thursday tells the client the time that the form shows.
 */
const TOGETHER = [
  ['clientId', 'clientName', 'animalIds', 'animalNames'],
  ['startDate', 'startTime'],
] as const;

export class SaveAppointmentUseCase {
  private readonly agenda: Pick<AgendaAppointments, 'changeAgendaAppointment'>;

  constructor(agenda: Pick<AgendaAppointments, 'changeAgendaAppointment'>) {
    this.agenda = agenda;
  }

  execute({ id = createId('appt'), form, changes }: SaveAppointmentInput) {
    return answer(async () => {
      refuseErrors(validateAppointmentForm(form));
      await this.agenda.changeAgendaAppointment(id, (stored) => {
        if (!stored) return buildAgendaAppointment(form, null, id);
        const seen = TOGETHER.filter((fields) => fields.some((field) => field in changes));
        const changed = { ...appointmentToForm(stored), ...changes, ...pickFields(form, seen.flat()) };
        return buildAgendaAppointment(changed, stored, id);
      });
      return {};
    });
  }
}
