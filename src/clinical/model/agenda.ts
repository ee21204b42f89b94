import { isCalendarDate, isLongAgo, toLocalDateString } from '@/lib/dates.ts';
import { isOneOf } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { type NameAnimal, nameAnimals } from '@/patients/model/animal-names.ts';
import { AGENDA_TYPE_LABELS, type AgendaAppointment, type AppointmentDetails } from './appointment.ts';

const DEFAULT_DURATION_MINUTES = 60;
const TIME_OF_DAY = /^([01]\d|2[0-3]):[0-5]\d$/;

/** An appointment as the user edits it: day and time are the clinic's, not UTC. A new one has no id yet. */
export interface AppointmentForm extends AppointmentDetails {
  startDate: string;
  startTime: string;
  durationMinutes: string;
}

/** Proposes the next half hour. */
export function createEmptyAppointmentForm(): AppointmentForm {
  const start = new Date();
  start.setMinutes(start.getMinutes() < 30 ? 30 : 60, 0, 0);
  return {
    id: '',
    title: '',
    type: 'consultation',
    status: 'scheduled',
    clientId: '',
    clientName: '',
    animalIds: [],
    animalNames: [],
    startDate: toLocalDateString(start),
    startTime: toLocalTime(start),
    durationMinutes: String(DEFAULT_DURATION_MINUTES),
    location: '',
    responsibleName: '',
    notes: '',
  };
}

/** A start that can't be read leaves day and time empty, so that the form asks for them. */
export function appointmentToForm(appointment: AgendaAppointment): AppointmentForm {
  const start = new Date(appointment.startAt);
  const isReadable = !Number.isNaN(start.getTime());
  return {
    id: appointment.id,
    title: appointment.title,
    type: appointment.type,
    status: appointment.status,
    clientId: appointment.clientId,
    clientName: appointment.clientName,
    animalIds: appointment.animalIds,
    animalNames: appointment.animalNames,
    startDate: isReadable ? toLocalDateString(start) : '',
    startTime: isReadable ? toLocalTime(start) : '',
    durationMinutes: String(appointment.durationMinutes),
    location: appointment.location,
    responsibleName: appointment.responsibleName,
    notes: appointment.notes,
  };
}

function toLocalTime(date: Date): string {
  return date.toTimeString().slice(0, 5);
}

export function validateAppointmentForm(
  form: AppointmentForm,
): Partial<Record<keyof AppointmentForm, string>> {
  return {
    // Booked with last year's number in January, the visit was in no week that anybody looked at.
    ...(isOneOf(['scheduled', 'confirmed'], form.status) &&
      isLongAgo(form.startDate) && { startDate: 'Esta data passou há mais de seis meses: confira o ano.' }),
    ...(!isCalendarDate(form.startDate) && { startDate: 'Informe a data.' }),
    ...(!TIME_OF_DAY.test(form.startTime) && { startTime: 'Informe o horário.' }),
    ...(form.clientId === '' && { clientId: 'Selecione o cliente.' }),
  };
}

/** Fails on a day or time that doesn't exist: validate the form first. */
export function buildAgendaAppointment(
  form: AppointmentForm,
  stored: AgendaAppointment | null,
  id: string,
): AgendaAppointment {
  const start = startOf(form);
  const typedMinutes = Number.parseInt(form.durationMinutes, 10);
  const durationMinutes = typedMinutes > 0 ? typedMinutes : DEFAULT_DURATION_MINUTES;
  const now = new Date().toISOString();
  return {
    id,
    title: form.title.trim() ? titleOf(form, stored ? [stored] : []) : titleFromTypeAndAnimals(form),
    type: form.type,
    status: form.status,
    clientId: form.clientId,
    clientName: form.clientName,
    animalIds: form.animalIds,
    animalNames: form.animalNames,
    startAt: start.toISOString(),
    endAt: new Date(start.getTime() + durationMinutes * 60_000).toISOString(),
    durationMinutes,
    location: form.location.trim(),
    responsibleName: form.responsibleName.trim(),
    notes: form.notes.trim(),
    encounterId: stored?.encounterId ?? null,
    originEncounterId: stored?.originEncounterId ?? null,
    originServiceIds: stored?.originServiceIds ?? [],
    createdAt: stored?.createdAt ?? now,
    updatedAt: now,
  };
}

/**
 * One that was called off or missed, and now gets a time still to come, is booked again: left as "Cancelado", nobody
 * would expect the client, or remind him of it.
 */
export function bookAgain(changed: AppointmentForm, before: AppointmentForm): AppointmentForm {
  const isOff = isOneOf(['cancelled', 'no_show'], before.status) && changed.status === before.status;
  const start = startOf(changed);
  const isMovedAhead = start > new Date() && start.getTime() !== startOf(before).getTime();
  return isOff && isMovedAhead ? { ...changed, status: 'scheduled' } : changed;
}

function startOf({ startDate, startTime }: Pick<AppointmentForm, 'startDate' | 'startTime'>): Date {
  return new Date(`${startDate}T${startTime}:00`);
}

/** The animals' names as they are now, also in a title that was made of them. */
export function withAnimalNames(appointment: AgendaAppointment, nameAnimal: NameAnimal): AgendaAppointment {
  const named = nameAnimals(appointment, nameAnimal);
  return { ...named, title: titleOf(named, [appointment]) };
}

/** One that was made of type and animals follows them: the visit to Sol would go on being called "Consulta — Lua". */
export function titleOf(changed: Titled, before: readonly Titled[]): string {
  const title = changed.title.trim();
  return before.some((version) => title === titleFromTypeAndAnimals(version))
    ? titleFromTypeAndAnimals(changed)
    : title;
}

type Titled = Pick<AppointmentDetails, 'title' | 'type' | 'animalNames'>;

export function titleFromTypeAndAnimals({ type, animalNames }: Omit<Titled, 'title'>): string {
  const label = AGENDA_TYPE_LABELS[type];
  return animalNames.length === 0 ? label : `${label} — ${animalNames.join(', ')}`;
}

/** Links the animal, or takes the link away. */
export function toggleAnimal(
  { animalIds, animalNames }: AppointmentForm,
  { id, name }: Pick<Animal, 'id' | 'name'>,
): Pick<AppointmentForm, 'animalIds' | 'animalNames'> {
  const at = animalIds.indexOf(id);
  if (at < 0) return { animalIds: [...animalIds, id], animalNames: [...animalNames, name] };
  return { animalIds: animalIds.toSpliced(at, 1), animalNames: animalNames.toSpliced(at, 1) };
}
