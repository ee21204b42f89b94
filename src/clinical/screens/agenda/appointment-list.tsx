/*
 * Shows the filtered appointments as a table, with a short summary form of each row. The rows come
 * from `screen.filtered`, which is filled only while the list is the chosen view. Opening a row or
 * pressing its details button selects the appointment, which the context panel then shows; editing
 * goes to the form instead. Nothing is filtered or sorted here.
 */
import { appointmentDisplayTitle } from '@/clinical/model/agenda-view.ts';
import {
  AGENDA_STATUS_LABELS,
  AGENDA_TYPE_LABELS,
  type AgendaAppointment,
  agendaStatusTone,
} from '@/clinical/model/appointment.ts';
import { showDate, showTime } from '@/clinical/model/shown-dates.ts';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { Button, type Column, DataTable, EmptyState, Section, StatusMark } from '@/ui/index.ts';
import type { AgendaState } from './use-agenda-state.ts';

/**
 * Kept outside the component because nothing in it depends on state: the table gets the same array
 * on each render. What does need `screen`, the row's buttons, is passed separately as `actions`.
 */
const COLUMNS: readonly Column<AgendaAppointment>[] = [
  {
    id: 'title',
    title: 'Compromisso',
    cell: appointmentDisplayTitle,
    detail: ({ clientName }) => clientName,
  },
  {
    id: 'date',
    title: 'Data',
    kind: 'date',
    cell: ({ startAt }) => showDate(startAt),
    // Date and time both come from `startAt`, so this line cannot drift away from the date above
    // it.
    detail: ({ startAt }) => showTime(startAt),
  },
  { id: 'status', title: 'Status', kind: 'status', width: 9.5, cell: (appointment) => statusOf(appointment) },
  { id: 'type', title: 'Tipo', width: 8, cell: ({ type }) => AGENDA_TYPE_LABELS[type] ?? type },
  {
    id: 'animals',
    title: 'Animais',
    spare: true,
    // Without linked animals the joined text is empty, and `missing` names what to show for such a
    // cell.
    cell: ({ animalNames }) => animalNames.join(', '),
    missing: MISSING_VALUE,
  },
];

/**
 * The highlighted row is found by id, so it stays marked when the records are read again. After a
 * deletion, or when nothing is selected, the key is undefined and no row matches. `loading` is
 * either false or an object with the number of placeholder rows, which is why it is not a plain
 * flag.
 */
export function AppointmentList({ screen }: { screen: AgendaState }) {
  return (
    <Section
      className="erp-worklist"
      title="Lista operacional"
      description="Revisão completa, ordenada por data e pronta para ação."
    >
      <DataTable
        label="Compromissos"
        rows={screen.filtered}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        selectedKey={screen.selected?.id}
        onOpen={screen.select}
        loading={screen.loading && { rows: 6 }}
        summary={(appointment) => ({
          title: appointmentDisplayTitle(appointment),
          detail: [
            `${showDate(appointment.startAt)} ${showTime(appointment.startAt)}`,
            appointment.clientName,
          ].join(' · '),
          status: statusOf(appointment),
        })}
        actions={(appointment) => {
          // Goes into the spoken labels of both buttons. Their visible text is the same in each
          // row, and without the title a screen reader could not tell one row's button from the
          // next.
          const title = appointmentDisplayTitle(appointment);
          return (
            <>
              <Button
                size="sm"
                tone="ghost"
                aria-label={`Editar agendamento de ${title}`}
                onClick={() => screen.openEdit(appointment)}
              >
                Editar
              </Button>
              <Button
                size="sm"
                tone="ghost"
                aria-label={`Abrir detalhes de ${title}`}
                onClick={() => screen.select(appointment)}
              >
                Detalhes
              </Button>
            </>
          );
        }}
        empty={
          <EmptyState
            title="Nenhum compromisso encontrado"
            description="Ajuste os filtros ou crie um novo agendamento."
            actions={<Button onClick={() => screen.openCreate()}>Novo agendamento</Button>}
          />
        }
      />
    </Section>
  );
}

/**
 * Shared by the status column and the row summary, so both show the same colour and wording. A
 * status without a label is shown as its raw code instead of leaving the mark blank.
 */
function statusOf({ status }: AgendaAppointment) {
  return <StatusMark tone={agendaStatusTone(status)}>{AGENDA_STATUS_LABELS[status] ?? status}</StatusMark>;
}
