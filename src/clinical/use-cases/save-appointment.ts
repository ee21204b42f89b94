import { createId } from '@/lib/ids.ts';
import { answer, refuseErrors } from '@/lib/refusal.ts';
import { layChangesOver, type RecordParts } from '@/sync/model/record-parts.ts';
import {
  type AppointmentForm,
  appointmentToForm,
  bookAgain,
  buildAgendaAppointment,
  validateAppointmentForm,
} from '../model/agenda.ts';
import { APPOINTMENT_PARTS, joinBookedAnimals } from '../model/appointment-parts.ts';
import type { AgendaAppointments } from './agenda-appointments.ts';

export interface SaveAppointmentInput {
  /** None for a new appointment. */
  id?: string | undefined;
  /** As the user saw it before typing. */
  opened: AppointmentForm;
  typed: AppointmentForm;
}

/** Whoever moves the visit to Thursday tells the client the time that the form shows. */
const FORM_PARTS: RecordParts = {
  ...APPOINTMENT_PARTS,
  together: [...APPOINTMENT_PARTS.together, ['startDate', 'startTime']],
};

export class SaveAppointmentUseCase {
  private readonly agenda: Pick<AgendaAppointments, 'changeAgendaAppointment'>;

  constructor(agenda: Pick<AgendaAppointments, 'changeAgendaAppointment'>) {
    this.agenda = agenda;
  }

  execute({ id = createId('appt'), opened, typed }: SaveAppointmentInput) {
    return answer(async () => {
      refuseErrors(validateAppointmentForm(typed));
      await this.agenda.changeAgendaAppointment(id, (stored) => {
        if (!stored) return buildAgendaAppointment(typed, null, id);
        const current = appointmentToForm(stored);
        const laid = layChangesOver(current, { opened, typed }, FORM_PARTS);
        // Whoever didn't see that a colleague has called it off only moves it.
        const merged = opened.status === current.status ? bookAgain(laid, current) : laid;
        return buildAgendaAppointment(joinBookedAnimals(merged, [current, typed]), stored, id);
      });
      return {};
    });
  }
}
