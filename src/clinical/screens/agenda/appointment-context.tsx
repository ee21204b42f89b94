/*
 * Shows the selected appointment with its actions, and below it figures about the week and
 * shortcuts. Everything is read from the shared agenda state, and the buttons call back into it,
 * so a changed status returns through `selected` and redraws the details and the offered steps. On
 * a wide window the details sit in a card that is there even without a selection; on a phone they
 * open in a modal while something is selected.
 */
import type { ReactNode } from 'react';
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { AGENDA_MORNING_SLOTS, appointmentDisplayTitle, nextStatuses } from '@/clinical/model/agenda-view.ts';
import {
  AGENDA_STATUS_LABELS,
  AGENDA_TYPE_LABELS,
  type AgendaAppointment,
  agendaStatusTone,
} from '@/clinical/model/appointment.ts';
import { showDate, showTime } from '@/clinical/model/shown-dates.ts';
import { pluralize } from '@/lib/formats.ts';
import {
  ActionBar,
  Badge,
  Button,
  EmptyState,
  InlineEmptyState,
  joinClassNames,
  Modal,
  QuantityBar,
  SupportingPanel,
  SurfaceCard,
} from '@/ui/index.ts';
import type { AgendaState } from './use-agenda-state.ts';

/** The selected appointment and what it needs next, beside the board; on a phone a sheet from the foot. */
export function AppointmentContext({ screen }: { screen: AgendaState }) {
  // Decides where details and quick status are mounted: in the panel or in the modal, not in both.
  // The modal has no open state of its own. It exists while there is a selection, so closing it
  // must clear the selection.
  const isPhone = useIsPhone();
  const { selected } = screen;
  return (
    <section className="agenda-context" aria-label="Contexto do compromisso selecionado">
      <SupportingPanel>
        {!isPhone && (
          <SurfaceCard
            title="Contexto do compromisso"
            description="Detalhe do compromisso selecionado e ações rápidas."
          >
            {selected ? (
              <AppointmentDetails screen={screen} appointment={selected} />
            ) : (
              <NoSelection screen={screen} />
            )}
          </SurfaceCard>
        )}
        {!isPhone && <QuickStatus screen={screen} />}
        <WeekCapacity screen={screen} />
        <NextSteps screen={screen} />
      </SupportingPanel>
      {isPhone && selected && (
        <Modal open title={appointmentDisplayTitle(selected)} onClose={screen.clearSelection}>
          <AppointmentDetails screen={screen} appointment={selected} />
          <QuickStatus screen={screen} />
        </Modal>
      )}
    </section>
  );
}

/**
 * For the wide layout, where the card stays in place without a selection. On a phone there is
 * simply no sheet.
 */
function NoSelection({ screen }: { screen: AgendaState }) {
  return (
    <EmptyState
      title="Nenhum compromisso selecionado"
      description="Selecione um item na agenda semanal ou na lista para revisar o contexto clínico."
      actions={<Button onClick={() => screen.openCreate()}>Novo agendamento</Button>}
    />
  );
}

function AppointmentDetails({
  screen,
  appointment,
}: {
  screen: AgendaState;
  /**
   * Passed apart from `screen`, where `selected` may be undefined. The caller has already checked
   * it, so nothing in here needs to.
   */
  appointment: AgendaAppointment;
}) {
  // `endAt` may be missing, and then the start stands alone: '09:00 até 10:00' becomes '09:00'.
  // Status and type fall back to their raw code when there is no label for it, so an unknown code
  // still shows something.
  const { startAt, endAt, status, type } = appointment;
  return (
    <div className="agenda-details">
      <h2>{appointmentDisplayTitle(appointment)}</h2>
      <p className="agenda-details__who">
        {appointment.clientName}
        <Badge tone={agendaStatusTone(status)}>{AGENDA_STATUS_LABELS[status] ?? status}</Badge>
      </p>
      <StaticFields
        inRows
        fields={[
          ['Data', showDate(startAt)],
          ['Horário', endAt ? `${showTime(startAt)} até ${showTime(endAt)}` : showTime(startAt)],
          ['Tipo', AGENDA_TYPE_LABELS[type] ?? type],
          ['Local', appointment.location],
          ['Responsável', appointment.responsibleName],
          ['Animais', appointment.animalNames.join(', ') || 'Nenhum animal vinculado'],
          ['Observações', appointment.notes || 'Sem observações.'],
        ]}
      />
      <ActionBar>
        <Button onClick={() => screen.openEdit(appointment)}>Editar</Button>
        <Button tone="danger" onClick={() => screen.askDeletion(appointment)}>
          Excluir
        </Button>
      </ActionBar>
    </div>
  );
}

function QuickStatus({ screen }: { screen: AgendaState }) {
  const { selected } = screen;
  // Asked of the current status, so the buttons change as soon as the new status is read back. An
  // empty list has two causes, nothing selected or no step left, and the branches below tell them
  // apart by testing `selected` first.
  const offered = selected ? nextStatuses(selected.status) : [];
  let content: ReactNode;
  // The order of the branches matters: after this test `selected` is known to be there, and the
  // buttons in the last branch can hand it to `changeStatus`. The cancelling button calls the same
  // function as the others; the question before it is asked there.
  if (!selected)
    content = <InlineEmptyState>Selecione um compromisso para alterar o status.</InlineEmptyState>;
  else if (offered.length === 0)
    content = <InlineEmptyState>Este status não possui transições rápidas disponíveis.</InlineEmptyState>;
  else
    content = (
      <ActionBar className={joinClassNames('agenda-statuses', screen.settlingClass)}>
        {offered.map((status) => (
          <Button
            key={status}
            size="sm"
            tone={status === 'cancelled' ? 'danger' : 'secondary'}
            onClick={() => screen.changeStatus(selected, status)}
          >
            {AGENDA_STATUS_LABELS[status]}
          </Button>
        ))}
      </ActionBar>
    );
  return (
    <SurfaceCard
      title="Atualização rápida de status"
      description="Mantenha a agenda coerente com o estágio operacional do compromisso."
    >
      {content}
    </SurfaceCard>
  );
}

function WeekCapacity({ screen }: { screen: AgendaState }) {
  // Reduced to the shown time of day, so the same hour on different days adds up: 09:00 on Monday
  // and on Thursday make two for that slot. The match is on the exact text, so 09:10 does not
  // count towards 09:00. Status is not looked at here.
  const starts = screen.ofWeek.flat().map(({ startAt }) => showTime(startAt));
  const slots = AGENDA_MORNING_SLOTS.map((slot) => ({
    slot,
    count: starts.filter((start) => start === slot).length,
  }));
  // The scale of the bars has a floor of 4, so a quiet week does not look full: with 2 as the
  // highest count, that bar is 2/4, or half. Once a slot holds 6, it fills its bar and a slot with
  // 2 shows a third. The floor also rules out dividing by zero and keeps a share from passing 1.
  const most = Math.max(4, ...slots.map(({ count }) => count));
  return (
    <SurfaceCard title="Capacidade da semana" description="Leitura rápida por slot para organização do time.">
      <ul className="agenda-slots">
        {slots.map(({ slot, count }) => (
          <li
            key={slot}
            title={pluralize(
              count,
              'compromisso nesse horário na semana atual.',
              'compromissos nesse horário na semana atual.',
            )}
          >
            <b>{slot}</b>
            <QuantityBar share={count / most} />
            <span>{pluralize(count, 'compromisso', 'compromissos')}</span>
          </li>
        ))}
      </ul>
    </SurfaceCard>
  );
}

function NextSteps({ screen }: { screen: AgendaState }) {
  // Follows the week on show, while `ofToday` follows the current date, so the two numbers can
  // belong to different weeks.
  const ofWeek = screen.ofWeek.flat().length;
  return (
    <SurfaceCard title="Próximos passos" description="Atalhos operacionais para a rotina diária.">
      <p className="agenda-next">
        <span>{pluralize(screen.ofToday.length, 'compromisso hoje', 'compromissos hoje')}</span>
        <span>{pluralize(ofWeek, 'compromisso nesta semana', 'compromissos nesta semana')}</span>
      </p>
      <ActionBar>
        <Button size="sm" onClick={() => screen.setView('list')}>
          Abrir lista
        </Button>
        <Button size="sm" onClick={() => screen.openCreate()}>
          Novo agendamento
        </Button>
      </ActionBar>
    </SurfaceCard>
  );
}
