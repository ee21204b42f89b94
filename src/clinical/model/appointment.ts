import { compareCodeUnits } from '@/lib/sorting.ts';
import { storedFields } from '@/lib/values.ts';
import type { PartStamps } from '@/sync/model/version-stamps.ts';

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

/** What an appointment and its form have in common. */
export interface AppointmentDetails {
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
  /** Deleted ones are on no list. */
  deletedAt?: string | null;
  fieldHlc?: PartStamps;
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
    .sort((a, b) => compareCodeUnits(a.startAt, b.startAt));
}

/** The same on every device: of two that schedule it offline, neither could delete the other's. */
export function returnIdOf(encounterId: string): string {
  return `appt_return_${encounterId}`;
}

/**
 * An encounter has one return visit: earlier versions gave each device's own id to it. By ids of today the next return is
 * told from the one that is over, also where nobody has heard of that yet.
 */
export function findEarlierVersion(
  stored: readonly AgendaAppointment[],
  { id, originEncounterId }: AgendaAppointment,
): AgendaAppointment | undefined {
  const known = stored.find((appointment) => appointment.id === id);
  if (known || !originEncounterId) return known;
  const isOfToday = (appointmentId: string) => appointmentId.startsWith(returnIdOf(originEncounterId));
  return stored.find(
    (appointment) =>
      appointment.originEncounterId === originEncounterId && !(isOfToday(id) && isOfToday(appointment.id)),
  );
}
