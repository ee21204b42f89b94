/*
 * Holds what the agenda screen knows and does. Records are read live, given their animals' names,
 * and then grouped by day for the week or filtered for the list. Actions write through the
 * container's use cases; the state does not patch its own copy, so a change shows once the live
 * reading brings it back. Selection is kept as an id and looked up in the latest records, and one
 * `form` value says whether the dialog is open and for what.
 */
import { useMemo, useState } from 'react';
import { useConfirmation } from '@/app/confirmation.ts';
import { useCurrentMinute } from '@/app/current-minute.ts';
import { withBeginning } from '@/app/form-draft.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { attempt } from '@/app/outcomes.ts';
import { useSettling } from '@/app/settling.ts';
import { type AppointmentForm, withAnimalNames } from '@/clinical/model/agenda.ts';
import {
  type AgendaFilters,
  DEFAULT_AGENDA_FILTERS,
  filterAppointments,
} from '@/clinical/model/agenda-view.ts';
import { getWeekDays, groupAppointmentsByDay } from '@/clinical/model/agenda-week.ts';
import type { AgendaAppointment, AgendaAppointmentStatus } from '@/clinical/model/appointment.ts';
import { agendaUseCases } from '@/container/clinical.ts';
import { agenda } from '@/container/index.ts';
import { localDateOf, toLocalDateString } from '@/lib/dates.ts';
import { useAnimalNames } from '@/patients/widgets/live-animal-names.ts';
import { showToast } from '@/ui/index.ts';

export type AgendaView = 'week' | 'list';

/** Without an appointment it books a new one. */
interface OpenForm {
  appointment?: AgendaAppointment | undefined;
  /** What was typed before, or is known already. */
  typed?: unknown;
}

/**
 * One shared empty list, so that "nothing there" is the same reference on each render and does not
 * set off work that depends on it.
 */
const NONE: readonly AgendaAppointment[] = [];

/**
 * Defined outside the hook so that `useLiveQuery` is handed the same function on each render.
 */
const listAppointments = () => agenda.loadAgendaAppointments();

/** Data, filters and actions of the agenda. */
export function useAgendaState() {
  // `records` is missing until the first reading arrives, which is different from an empty agenda:
  // `loading` below depends on that, and a failure ends the loading state too.
  const { result: records, hasFailed, reload } = useLiveQuery(listAppointments);
  const nameAnimal = useAnimalNames();
  const appointments = useMemo(
    () => (records ?? NONE).map((appointment) => withAnimalNames(appointment, nameAnimal)),
    [records, nameAnimal],
  );
  // Follows the clock, so a page left open overnight moves on to the new day. As text it stays
  // equal from one minute to the next, and the memo for today's appointments is not redone until
  // the date changes.
  const today = localDateOf(useCurrentMinute());
  const confirmation = useConfirmation();
  const [view, setView] = useState<AgendaView>('week');
  // Any day of the week on show, not necessarily its first; `getWeekDays` works out the rest.
  const [shownDay, setShownDay] = useState(() => new Date());
  const [filters, setFilters] = useState(DEFAULT_AGENDA_FILTERS);
  const [selectedId, setSelectedId] = useState<string>();
  const [form, setForm] = useState<OpenForm | null>(null);

  // Becomes undefined by itself when the appointment is no longer among the records, even if the
  // id is still set.
  const selected = appointments.find(({ id }) => id === selectedId);
  // Id and status together make the key, so it changes both when another appointment is selected
  // and when the same one moves to a new status.
  const settlingClass = useSettling(selected && `${selected.id} ${selected.status}`);

  const getById = async (id: string) => appointments.find((appointment) => appointment.id === id) ?? null;
  // Held back with undefined while a form is open, so that one left behind does not replace it,
  // and until the records are there, since an appointment looked up too early would seem to be
  // gone.
  useFormLeftBehind('appointment', form || !records ? undefined : getById, (appointment, typed) =>
    setForm({ appointment, typed }),
  );

  const days = useMemo(() => getWeekDays(shownDay), [shownDay]);
  const byDay = useMemo(() => groupAppointmentsByDay(appointments, days), [appointments, days]);
  // Without a zone the text is read as local time. The date alone would be read as UTC and could
  // land on the day before in the Americas; noon also keeps clear of clock changes around
  // midnight.
  const ofToday = useMemo(
    () => groupAppointmentsByDay(appointments, [new Date(`${today}T12:00:00`)]).get(today) ?? NONE,
    [appointments, today],
  );

  function moveWeek(weeks: number) {
    // Counts calendar days and lets Date carry over the month: 28 January plus 7 is day 35, which
    // becomes 4 February. Adding milliseconds could slip by an hour when the clocks change.
    setShownDay(new Date(shownDay.getFullYear(), shownDay.getMonth(), shownDay.getDate() + weeks * 7));
  }

  async function changeStatus(id: string, status: AgendaAppointmentStatus) {
    const changed = await attempt(
      () => agendaUseCases.changeAppointmentStatus.execute(id, status),
      'Não foi possível atualizar o status. Tente novamente.',
    );
    if (changed) showToast('Status atualizado.', 'success');
    // Tells the caller whether it worked, with null from `attempt` standing for failure.
    return changed !== null;
  }

  async function remove(id: string) {
    const removed = await attempt(
      () => agenda.deleteAgendaAppointment(id),
      'Não foi possível excluir o agendamento. Tente novamente.',
    );
    // On failure the selection stays, so the user still has the appointment at hand to try again.
    if (!removed) return false;
    setSelectedId(undefined);
    showToast('Agendamento removido.', 'success');
    return true;
  }

  return {
    total: appointments.length,
    loading: !records && !hasFailed,
    hasFailed,
    reload,
    today,

    view,
    setView,
    days,
    ofWeek: days.map((day) => byDay.get(toLocalDateString(day)) ?? NONE),
    ofToday,
    // A new Date each time, even within the current week. That rebuilds `days`, and the week board
    // scrolls back to today.
    goToday: () => setShownDay(new Date()),
    goPrevWeek: () => moveWeek(-1),
    goNextWeek: () => moveWeek(1),

    filters,
    /** Only the list shows them. */
    filtered: useMemo(
      () => (view === 'list' ? filterAppointments(appointments, filters) : NONE),
      [view, appointments, filters],
    ),
    updateFilter<Field extends keyof AgendaFilters>(field: Field, value: AgendaFilters[Field]) {
      setFilters((current) => ({ ...current, [field]: value }));
      // The week always shows all, or a busy day would look free: a search there would seem to find nothing.
      setView('list');
    },
    clearFilters: () => setFilters(DEFAULT_AGENDA_FILTERS),

    /** As it now stands, not as it was when it was chosen. */
    selected,
    select: ({ id }: AgendaAppointment) => setSelectedId(id),
    clearSelection: () => setSelectedId(undefined),

    form,
    openCreate(day?: Date) {
      const chosen: Partial<AppointmentForm> = day ? { startDate: toLocalDateString(day) } : {};
      // The day goes in as something already known, through `typed`, and leaves the rest of the
      // new form to its defaults. Without a day no date is set here.
      setForm({ typed: withBeginning({}, chosen) });
    },
    openEdit(appointment: AgendaAppointment) {
      // On a phone the selected appointment is shown in a modal, which would otherwise stay open
      // together with the form.
      setSelectedId(undefined);
      setForm({ appointment });
    },
    closeForm: () => setForm(null),

    confirmation,
    /** For the statuses that can follow: they change with each step. */
    settlingClass,
    changeStatus(appointment: AgendaAppointment, status: AgendaAppointmentStatus) {
      // Calls the inner function that takes an id, not this method: a method's name is not a
      // variable in its own body, so this does not call itself. Cancelling alone asks first; the
      // other statuses are written at once.
      if (status !== 'cancelled') return changeStatus(appointment.id, status);
      return confirmation.ask(
        {
          title: 'Cancelar compromisso',
          description:
            'O compromisso será mantido no histórico da agenda, mas ficará marcado como cancelado.',
          confirmLabel: 'Confirmar cancelamento',
          cancelLabel: 'Voltar',
        },
        () => changeStatus(appointment.id, status),
      );
    },
    askDeletion({ id }: AgendaAppointment) {
      confirmation.ask(
        {
          title: 'Excluir agendamento',
          description: 'Esta ação remove o compromisso da agenda local. Confirme para continuar.',
          confirmLabel: 'Excluir',
        },
        () => remove(id),
      );
    },
  };
}

/**
 * Derived from what the hook returns, so a new field reaches the components without a second list
 * to maintain.
 */
export type AgendaState = ReturnType<typeof useAgendaState>;
