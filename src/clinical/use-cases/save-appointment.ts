import { createId } from '@/lib/ids.ts';
import { answer, refuseErrors } from '@/lib/refusal.ts';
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

/** Animals belong to their client: one half of each version would book a stranger's horse. */
const CLIENT_FIELDS = ['clientId', 'clientName', 'animalIds', 'animalNames'] as const;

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
        const { clientId, clientName, animalIds, animalNames } = form;
        const changed = {
          ...appointmentToForm(stored),
          ...changes,
          ...(CLIENT_FIELDS.some((field) => field in changes) && {
            clientId,
            clientName,
            animalIds,
            animalNames,
          }),
        };
        return buildAgendaAppointment(changed, stored, id);
      });
      return {};
    });
  }
}
