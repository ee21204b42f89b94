/*
 * Holds what the agenda's screens offer and show: filters, next statuses, durations, morning slots
 * and titles. In the filters an empty string means no restriction, and counting, filtering and the
 * defaults all rely on that.
 */
import { searchedBy } from '@/lib/search-text.ts';
import { AGENDA_TYPE_LABELS, type AgendaAppointment, type AgendaAppointmentStatus } from './appointment.ts';

export interface AgendaFilters {
  search: string;
  status: AgendaAppointmentStatus | '';
  type: AgendaAppointment['type'] | '';
}

/**
 * Leaves each appointment in the list and counts as no active filter.
 */
export const DEFAULT_AGENDA_FILTERS: AgendaFilters = { search: '', status: '', type: '' };

/** The next stages of an appointment; a form may set any. */
const STATUS_TRANSITIONS: Readonly<Record<string, readonly AgendaAppointmentStatus[]>> = {
  scheduled: ['confirmed', 'cancelled'],
  confirmed: ['done', 'no_show', 'cancelled'],
  done: [],
  cancelled: ['scheduled'],
  no_show: ['scheduled'],
} satisfies Record<AgendaAppointmentStatus, readonly AgendaAppointmentStatus[]>;

/**
 * The keys are minutes. As integer keys they are listed in ascending order, wherever a new one is
 * written.
 */
export const AGENDA_DURATION_LABELS = {
  30: '30 min',
  60: '1 hora',
  90: '1h30',
  120: '2 horas',
  180: '3 horas',
  240: '4 horas',
} as const;

/** The first half hours of the day, in which a clinic's work piles up. */
export const AGENDA_MORNING_SLOTS = ['07:00', '07:30', '08:00', '08:30', '09:00', '09:30'] as const;

/** A status that only a newer version knows leads nowhere here. */
export function nextStatuses(status: string): readonly AgendaAppointmentStatus[] {
  return STATUS_TRANSITIONS[status] ?? [];
}

export function countActiveFilters({ search, status, type }: AgendaFilters): number {
  // Empty strings are falsy and drop out: a search for "rex" with status "done" and no type gives
  // 2.
  return [search, status, type].filter(Boolean).length;
}

const findsAppointment = searchedBy(({ title, clientName, animalNames }: AgendaAppointment) => [
  title,
  clientName,
  ...animalNames,
]);

export function filterAppointments(
  appointments: readonly AgendaAppointment[],
  { search, status, type }: AgendaFilters,
): AgendaAppointment[] {
  // The search is prepared once for the whole list; only the returned test runs for each
  // appointment, and only after status and type have matched.
  const isFound = findsAppointment(search);
  return appointments.filter(
    (appointment) =>
      (status === '' || appointment.status === status) &&
      (type === '' || appointment.type === type) &&
      isFound(appointment),
  );
}

export function appointmentDisplayTitle({ title, animalNames, type }: AgendaAppointment): string {
  // A title of mere spaces counts as none, so the animals "Rex" and "Mel" give "Rex, Mel". Without
  // animals the type's label serves, and a type without label shows as it is.
  return title.trim() || animalNames.join(', ') || (AGENDA_TYPE_LABELS[type] ?? type);
}
