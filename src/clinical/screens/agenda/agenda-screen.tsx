/*
 * Puts the agenda page together: header, key figures, filter bar, the week or the list, and the
 * context of the selected appointment. One call of `useAgendaState` makes the state that the parts
 * share, so a selection in the board shows up in the context and a filter set by a figure shows up
 * in the bar. The form dialog and the confirmation are mounted here too, and open when that state
 * says so.
 */
import { Plus } from 'lucide-react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { Button, ConfirmDialog, FigureRow, FootBar, Page, PageHeader } from '@/ui/index.ts';
import { AgendaFilterBar } from './agenda-filter-bar.tsx';
import { AppointmentContext } from './appointment-context.tsx';
import { AppointmentDialog } from './appointment-dialog.tsx';
import { AppointmentList } from './appointment-list.tsx';
import { type AgendaState, useAgendaState } from './use-agenda-state.ts';
import { WeekBoard } from './week-board.tsx';
import './agenda.css';

export function AgendaModuleScreen() {
  // Call this once and pass the result down. A second call in a child would have its own week,
  // filters and selection, and would not follow this one.
  const screen = useAgendaState();
  const isPhone = useIsPhone();
  // One button for two places: in the header on a wide window, in the foot bar on a phone. The
  // arrow function is needed, because `openCreate` takes an optional day and would otherwise get
  // the click event as that day.
  const create = (
    <Button tone="primary" icon={<Plus className="icon" />} onClick={() => screen.openCreate()}>
      Novo agendamento
    </Button>
  );
  // A failed reading takes the place of both views, whichever is chosen. The appointment dialog is
  // mounted only while `form` is set, so closing it drops its state and the next opening starts
  // afresh.
  return (
    <Page>
      <PageHeader
        kicker="Clínico"
        title="Agenda"
        description="Gestão operacional de compromissos com visualização semanal e lista estruturada."
        actions={
          !isPhone && (
            <>
              <Button tone="ghost" onClick={screen.clearSelection}>
                Limpar seleção
              </Button>
              {create}
            </>
          )
        }
      />
      <AgendaFigures screen={screen} />
      <AgendaFilterBar screen={screen} />
      <div className="agenda-bench">
        {screen.hasFailed ? (
          <ReadingFailure records="a agenda" onRetry={screen.reload} />
        ) : screen.view === 'week' ? (
          <WeekBoard screen={screen} />
        ) : (
          <AppointmentList screen={screen} />
        )}
        <AppointmentContext screen={screen} />
      </div>
      {isPhone && <FootBar>{create}</FootBar>}
      {screen.form && <AppointmentDialog {...screen.form} onClose={screen.closeForm} />}
      <ConfirmDialog {...screen.confirmation.dialog} />
    </Page>
  );
}

function AgendaFigures({ screen }: { screen: AgendaState }) {
  const { ofWeek, ofToday, filters, total } = screen;
  // Counts over the seven days on show and before any filter, so the figures stay the same while
  // the list is narrowed down.
  const count = (status: string) => ofWeek.flat().filter((each) => each.status === status).length;
  const [scheduled, confirmed] = [count('scheduled'), count('confirmed')];
  // Taken from today's appointments and not from the week on show: paging to another week changes
  // the two counts above but leaves this one alone.
  const done = ofToday.filter(({ status }) => status === 'done').length;
  // Works as a switch. With 'scheduled' in force, a click on that figure takes the status filter
  // off, while a click on 'confirmed' replaces it. Either way `updateFilter` brings up the list.
  const filterBy = (status: 'scheduled' | 'confirmed') =>
    screen.updateFilter('status', filters.status === status ? '' : status);
  return (
    <section aria-label="Indicadores operacionais da agenda">
      <FigureRow
        selected={filters.status === 'scheduled' || filters.status === 'confirmed' ? filters.status : null}
        onSelect={(id) => {
          // Two of the figures do not filter: the total opens the list with the filters as they
          // are, and today's figure moves to the current week without changing the view. That is
          // why `selected` above is limited to the two statuses that do.
          if (id === 'total') screen.setView('list');
          else if (id === 'done') screen.goToday();
          else filterBy(id);
        }}
        figures={[
          {
            id: 'scheduled',
            label: 'Agendados',
            value: scheduled,
            description: 'na semana exibida',
            tone: scheduled > 0 ? 'info' : 'neutral',
          },
          {
            id: 'confirmed',
            label: 'Confirmados',
            value: confirmed,
            description: 'na semana exibida',
            tone: confirmed > 0 ? 'success' : 'neutral',
          },
          {
            id: 'total',
            label: 'Total',
            value: total,
            description: 'compromissos cadastrados',
            tone: 'neutral',
          },
          {
            id: 'done',
            label: 'Realizados hoje',
            value: done,
            description: 'concluídos no dia',
            tone: done > 0 ? 'success' : 'neutral',
          },
        ]}
      />
    </section>
  );
}
