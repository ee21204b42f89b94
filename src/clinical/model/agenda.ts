import { toLocalDateString } from '@/lib/dates.ts';
import { storedFields } from '@/lib/values.ts';

export const AGENDA_TYPE_LABELS = {
  consultation: 'Consulta',
  vaccine: 'Vacinação',
  exam: 'Exame',
  procedure: 'Procedimento',
  followup: 'Retorno',
  farm_visit: 'Visita',
  other: 'Outro',
} as const;
export type AgendaAppointmentType = keyof typeof AGENDA_TYPE_LABELS;

export const AGENDA_STATUS_LABELS = {
  scheduled: 'Agendado',
  confirmed: 'Confirmado',
  done: 'Realizado',
  cancelled: 'Cancelado',
  no_show: 'Não compareceu',
} as const;
export type AgendaAppointmentStatus = keyof typeof AGENDA_STATUS_LABELS;

const DEFAULT_DURATION_MINUTES = 60;

/** What an appointment and its form have in common. */
interface AppointmentDetails {
  id: string;
  title: string;
  type: AgendaAppointmentType;
  status: AgendaAppointmentStatus;
  clientId: string;
  clientName: string;
  animalIds: string[];
  /** Runs parallel to `animalIds`. */
  animalNames: string[];
  location: string;
  responsibleName: string;
  notes: string;
}

export interface AgendaAppointment extends AppointmentDetails {
  startAt: string;
  endAt: string | null;
  durationMinutes: number;
  encounterId: string | null;
  /** The encounter whose return visit this is. */
  originEncounterId: string | null;
  /** The services of that encounter that asked for the return. */
  originServiceIds: string[];
  createdAt: string;
  updatedAt: string;
}

/** An appointment as the user edits it: day and time are the clinic's, not UTC. A new one has no id yet. */
export interface AppointmentForm extends AppointmentDetails {
  startDate: string;
  startTime: string;
  durationMinutes: string;
}

export function agendaStatusTone(status: string): 'info' | 'success' | 'neutral' | 'danger' | 'warning' {
  switch (status) {
    case 'confirmed':
      return 'info';
    case 'done':
      return 'success';
    case 'cancelled':
      return 'neutral';
    case 'no_show':
      return 'danger';
    default:
      return 'warning';
  }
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

export function appointmentToForm(appointment: AgendaAppointment): AppointmentForm {
  const start = new Date(appointment.startAt);
  return {
    id: appointment.id,
    title: appointment.title,
    type: appointment.type,
    status: appointment.status,
    clientId: appointment.clientId,
    clientName: appointment.clientName,
    animalIds: appointment.animalIds,
    animalNames: appointment.animalNames,
    startDate: toLocalDateString(start),
    startTime: toLocalTime(start),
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
    ...(form.startDate === '' && { startDate: 'Informe a data.' }),
    ...(form.startTime === '' && { startTime: 'Informe o horário.' }),
    ...(form.clientId === '' && { clientId: 'Selecione o cliente.' }),
  };
}

/** Fails on a day or time that doesn't exist: validate the form first. */
export function buildAgendaAppointment(
  form: AppointmentForm,
  stored: AgendaAppointment | null,
  id: string,
): AgendaAppointment {
  const start = new Date(`${form.startDate}T${form.startTime}:00`);
  const durationMinutes = Number.parseInt(form.durationMinutes, 10) || DEFAULT_DURATION_MINUTES;
  const now = new Date().toISOString();
  return {
    id,
    title: form.title.trim() || titleFromTypeAndAnimals(form),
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

function titleFromTypeAndAnimals({ type, animalNames }: AppointmentForm): string {
  const label = AGENDA_TYPE_LABELS[type];
  return animalNames.length === 0 ? label : `${label} — ${animalNames.join(', ')}`;
}

/** Appointments of early versions don't know the encounter they return from. */
type StoredAppointment = Omit<AgendaAppointment, 'originEncounterId' | 'originServiceIds'> &
  Partial<Pick<AgendaAppointment, 'originEncounterId' | 'originServiceIds'>>;

const TEXT_FIELDS = [
  'id',
  'title',
  'type',
  'status',
  'clientId',
  'clientName',
  'startAt',
  'location',
  'responsibleName',
  'notes',
  'createdAt',
  'updatedAt',
] as const satisfies readonly (keyof AgendaAppointment)[];

/** Any text passes as type or status: a newer version may know more of them. */
export function isAgendaAppointmentRecord(value: unknown): value is StoredAppointment {
  const stored = storedFields<AgendaAppointment>(value);
  return (
    TEXT_FIELDS.every((field) => typeof stored[field] === 'string') &&
    isTextList(stored.animalIds) &&
    isTextList(stored.animalNames) &&
    isTextOrNull(stored.endAt) &&
    isTextOrNull(stored.encounterId) &&
    typeof stored.durationMinutes === 'number' &&
    isTextOrNull(stored.originEncounterId ?? null) &&
    isTextList(stored.originServiceIds ?? [])
  );
}

function isTextOrNull(value: unknown): boolean {
  return value === null || typeof value === 'string';
}

function isTextList(value: unknown): boolean {
  return Array.isArray(value) && value.every((entry) => typeof entry === 'string');
}

/** The stored list in order of time. Entries that no screen could show are left out. */
export function normalizeAgendaAppointments(value: unknown): AgendaAppointment[] {
  if (!Array.isArray(value)) return [];
  return value
    .filter(isAgendaAppointmentRecord)
    .map((stored) => ({
      ...stored,
      originEncounterId: stored.originEncounterId ?? null,
      originServiceIds: stored.originServiceIds ?? [],
    }))
    .sort((a, b) => (a.startAt === b.startAt ? 0 : a.startAt < b.startAt ? -1 : 1));
}
