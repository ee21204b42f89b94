/*
 * Draws the week as seven columns with a card for each appointment, or placeholders while the
 * records load. Days and appointments come ready from the shared state, in two lists that match by
 * position. Each column can start a new appointment on its own date, and a card either selects its
 * appointment or opens it for editing. When the week on show includes today, the board scrolls to
 * that column.
 */
import { Pencil, Plus } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { appointmentDisplayTitle } from '@/clinical/model/agenda-view.ts';
import { formatAgendaWeekday } from '@/clinical/model/agenda-week.ts';
import {
  AGENDA_STATUS_LABELS,
  AGENDA_TYPE_LABELS,
  type AgendaAppointment,
  agendaStatusTone,
} from '@/clinical/model/appointment.ts';
import { showTime } from '@/clinical/model/shown-dates.ts';
import { toLocalDateString } from '@/lib/dates.ts';
import { joinPresent, pluralize } from '@/lib/formats.ts';
import { Badge, Button, IconButton, joinClassNames, Section, SkeletonCard } from '@/ui/index.ts';
import type { AgendaState } from './use-agenda-state.ts';

/** The seven days side by side. On a phone one fills the screen, and the next can be pulled in. */
export function WeekBoard({ screen }: { screen: AgendaState }) {
  // `ofWeek` is made by walking through `days`, so the same index means the same date in both.
  // Sorting or filtering one of them alone would put appointments under the wrong day.
  const { days, ofWeek, today, loading } = screen;
  // Attached to the column whose date is today, and empty while the placeholders are shown, since
  // no column exists then.
  const todaysColumn = useRef<HTMLElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another week begins at its Monday, or at today
  useEffect(() => {
    // The scrolling element is the parent of the columns, so another wrapper around a column would
    // break this. `loading` is among the triggers because the first run finds no columns yet; the
    // effect has to run again when they appear.
    const board = todaysColumn.current?.parentElement;
    board?.scrollTo({ left: todaysColumn.current?.offsetLeft ?? 0 });
  }, [days, loading]);

  return (
    <Section
      className="erp-worklist"
      title="Agenda semanal"
      description="Visão por dia para operação de campo e organização da clínica."
    >
      {loading ? (
        <div className="agenda-week__loading" aria-busy="true">
          <SkeletonCard />
          <SkeletonCard />
          <SkeletonCard />
        </div>
      ) : (
        <div className="agenda-days">
          {days.map((day, place) => {
            // Compared as local date text, because the Date objects also carry a time and two for
            // the same day need not be equal. `today` follows the clock, so the mark moves to the
            // next column at midnight.
            const isToday = toLocalDateString(day) === today;
            return (
              <section
                key={day.toISOString()}
                ref={isToday ? todaysColumn : undefined}
                className={joinClassNames('agenda-day', isToday && 'is-today')}
              >
                <Day screen={screen} day={day} isToday={isToday} appointments={ofWeek[place] ?? []} />
              </section>
            );
          })}
        </div>
      )}
    </Section>
  );
}

/**
 * The day comes with its appointments already picked out; `Day` does not check that they belong to
 * it.
 */
interface DayProps {
  screen: AgendaState;
  day: Date;
  isToday: boolean;
  appointments: readonly AgendaAppointment[];
}

/**
 * Both the plus button and the one in an empty column pass `day` on, so the new form opens with
 * that date filled in. The weekday goes into the spoken label, because seven buttons that all say
 * 'Novo' could not be told apart by ear.
 */
function Day({ screen, day, isToday, appointments }: DayProps) {
  const name = formatAgendaWeekday(day);
  return (
    <>
      <header>
        <h3>
          {name} {isToday && <em>Hoje</em>}
        </h3>
        <p>{pluralize(appointments.length, 'compromisso', 'compromissos')}</p>
        <IconButton
          className="agenda-day__new"
          icon={<Plus className="icon" />}
          label={`Novo em ${name}`}
          title="Novo"
          onClick={() => screen.openCreate(day)}
        />
      </header>
      {appointments.length === 0 ? (
        <div className="agenda-day__free">
          <p>Nenhum compromisso</p>
          <Button size="sm" onClick={() => screen.openCreate(day)}>
            Agendar
          </Button>
        </div>
      ) : (
        <ul>
          {appointments.map((appointment) => (
            <AppointmentCard key={appointment.id} screen={screen} appointment={appointment} />
          ))}
        </ul>
      )}
    </>
  );
}

function AppointmentCard({ screen, appointment }: { screen: AgendaState; appointment: AgendaAppointment }) {
  // `endAt`, the client, the animals and the place may be missing, and then their part is left out
  // instead of leaving an empty line or a loose separator. With a start at 09:00 and no end, the
  // card shows just '09:00'.
  const { status, startAt, endAt, clientName, animalNames, type, location } = appointment;
  const title = appointmentDisplayTitle(appointment);
  // Compared by id, not by object, because the records are rebuilt whenever they are read again
  // and the card has to stay marked through that.
  const isSelected = screen.selected?.id === appointment.id;
  // Selecting and editing are two buttons side by side, not one inside the other: HTML does not
  // allow nested buttons, and a click on the pencil would also have selected the card. A cancelled
  // appointment keeps its place in the day and gets a class of its own.
  return (
    <li
      className={joinClassNames(
        'agenda-card',
        isSelected && 'is-selected',
        status === 'cancelled' && 'is-cancelled',
      )}
    >
      <button
        type="button"
        title={`Abrir detalhes de ${title}`}
        aria-pressed={isSelected}
        onClick={() => screen.select(appointment)}
      >
        <time dateTime={startAt}>
          {showTime(startAt)}
          {endAt && ` • ${showTime(endAt)}`}
        </time>
        <b>{title}</b>
        {clientName && <span>{clientName}</span>}
        {animalNames.length > 0 && <span>{animalNames.join(', ')}</span>}
        <span>{joinPresent([AGENDA_TYPE_LABELS[type] ?? type, location])}</span>
      </button>
      <Badge size="sm" tone={agendaStatusTone(status)}>
        {AGENDA_STATUS_LABELS[status] ?? status}
      </Badge>
      <IconButton
        className="agenda-card__edit"
        icon={<Pencil className="icon" />}
        label={`Editar agendamento de ${title}`}
        title="Editar"
        onClick={() => screen.openEdit(appointment)}
      />
    </li>
  );
}
