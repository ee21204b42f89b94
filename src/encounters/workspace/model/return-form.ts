import {
  type AppointmentForm,
  appointmentToForm,
  createEmptyAppointmentForm,
} from '@/clinical/model/agenda.ts';
import type { AgendaAppointment } from '@/clinical/model/appointment.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { addDays, todayLocalDate } from '@/lib/dates.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { firstNonBlankText, isOneOf } from '@/lib/values.ts';
import { describeLocation } from './location-labels.ts';

export interface ReturnProposal {
  encounterId: string;
  form: AppointmentForm;
  /** The billed services that ask for a return. */
  serviceIds: string[];
}

const DAYS_UNTIL_RETURN = 30;

/** Whether the return still lies ahead. One that was missed, called off or made leaves room for the next. */
export function isReturnAhead({ status }: AgendaAppointment): boolean {
  return isOneOf(['scheduled', 'confirmed'], status);
}

/**
 * Proposes the visit's return: the one that is in the agenda already, or one in a month. A number that another
 * device may have given too is left out: the note would go on naming that other patient's visit.
 */
export function buildReturnForm(
  encounter: Encounter,
  ahead: AgendaAppointment | undefined,
  isNumberConfirmed: boolean,
): AppointmentForm {
  const { clientId, clientName, animalIds, animalNames } = encounter;
  const form = ahead
    ? appointmentToForm(ahead)
    : {
        ...createEmptyAppointmentForm(),
        startDate: addDays(todayLocalDate(), DAYS_UNTIL_RETURN),
        startTime: '09:00',
      };
  const visit = isNumberConfirmed
    ? firstNonBlankText(encounter.encounterNumber, encounter.id)
    : `de ${formatDateBR(encounter.encounterDate)}`;
  return {
    ...form,
    type: 'followup',
    clientId,
    clientName,
    animalIds,
    animalNames,
    title: form.title || `Retorno — ${animalNames.join(', ') || clientName}`.trim(),
    location: form.location || describeLocation(encounter.location),
    notes: form.notes || `Retorno gerado automaticamente a partir do atendimento ${visit}.`,
  };
}
