/*
 * Lays out the vaccination page around the one state object from useVaccinesState. That object
 * goes whole to the filters, figures, table and detail, so they share the same filters, selection
 * and actions. In a wide window the selected record stands in a panel beside the table; on a phone
 * it opens in a modal instead. The edit form and the confirmation are driven by the same state and
 * lie outside the sections.
 */
import { Plus, RefreshCw } from 'lucide-react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import {
  Button,
  ConfirmDialog,
  FigureRow,
  FootBar,
  Modal,
  Page,
  PageHeader,
  Section,
  SupportingPanel,
  WithSupport,
} from '@/ui/index.ts';
import { useVaccinesState, type VaccinesState } from './use-vaccines-state.ts';
import { NoVaccineSelected, VaccineDetail } from './vaccine-detail.tsx';
import { VaccineDialog } from './vaccine-dialog.tsx';
import { VaccineFilterFields } from './vaccine-filters.tsx';
import { VaccinesTable } from './vaccines-table.tsx';
import './vaccines.css';

export function VacinasModuleScreen() {
  const screen = useVaccinesState();
  const isPhone = useIsPhone();
  const { selected } = screen;
  // Built once and placed in one of two spots: in the header of a wide window or in the foot bar
  // of a phone, never in both.
  const create = (
    <Button tone="primary" icon={<Plus className="icon" />} onClick={screen.openCreate}>
      Registrar vacina
    </Button>
  );
  // On a phone a selection alone doesn't open the modal, isOpened must be set as well; the side
  // panel needs the selection only. The form dialog is mounted only while screen.form is set, so
  // closing it discards whatever it holds locally. A failed reading takes the place of the table,
  // and its retry calls the same reload as the refresh button.
  return (
    <Page className="vaccines">
      <PageHeader
        kicker="Clínico"
        title="Vacinação"
        description="Histórico vacinal com funcionamento contínuo mesmo sem internet, garantindo previsibilidade para registro, consulta e impressão."
        actions={
          !isPhone && (
            <>
              <Button disabled={!selected} onClick={() => selected && screen.printBooklet(selected)}>
                Carteira do animal
              </Button>
              {create}
            </>
          )
        }
      />
      <Section
        title="Indicadores"
        description="Monitore rapidamente volume de registros e reforços pendentes."
      >
        <VaccineFigures screen={screen} />
      </Section>
      <Section
        title="Filtros operacionais"
        description="Refine a visão do histórico vacinal por animal, período e criticidade."
        actions={
          <Button
            size="sm"
            tone="ghost"
            icon={<RefreshCw className="icon" />}
            aria-label="Atualizar lista de vacinas"
            onClick={screen.reload}
          >
            Atualizar lista
          </Button>
        }
      >
        <VaccineFilterFields screen={screen} />
      </Section>
      <WithSupport>
        <Section
          title="Operação"
          description="Lista vacinal e workspace de detalhe mantidos no mesmo contexto de trabalho."
        >
          {screen.hasFailed ? (
            <ReadingFailure records="as vacinas" onRetry={screen.reload} />
          ) : (
            <VaccinesTable screen={screen} />
          )}
        </Section>
        {!isPhone && (
          <SupportingPanel>
            {selected ? <VaccineDetail screen={screen} record={selected} /> : <NoVaccineSelected />}
          </SupportingPanel>
        )}
      </WithSupport>
      {isPhone && <FootBar>{create}</FootBar>}
      {isPhone && selected && screen.isOpened && (
        <Modal open title="Registro vacinal" onClose={screen.closeSelected}>
          <VaccineDetail screen={screen} record={selected} />
        </Modal>
      )}
      {screen.form && (
        <VaccineDialog {...screen.form} onSaved={screen.handleSaved} onClose={screen.closeForm} />
      )}
      <ConfirmDialog {...screen.confirmation.dialog} />
    </Page>
  );
}

/**
 * The figures double as switches for the two booster filters, so they must use the filter keys as
 * their ids.
 */
function VaccineFigures({ screen }: { screen: VaccinesState }) {
  const { total, dueSoon, overdue } = screen.summary;
  const { filters, updateFilter } = screen;
  // The total has no filter behind it, so choosing it does nothing; the check also narrows id to a
  // key that filters has. Choosing a figure flips its own flag and passes no other. With both
  // flags on, only overdue is marked, as it is tested first. A count of 0 turns its tone to
  // success.
  return (
    <FigureRow
      selected={filters.overdue ? 'overdue' : filters.dueSoon ? 'dueSoon' : null}
      onSelect={(id) => id !== 'total' && updateFilter(id, !filters[id])}
      figures={[
        {
          id: 'total',
          label: 'Registros vacinais',
          value: total,
          description: 'histórico clínico permanente por animal',
          tone: 'neutral',
        },
        {
          id: 'dueSoon',
          label: 'Reforço próximo',
          value: dueSoon,
          description: 'próximos 30 dias',
          tone: dueSoon > 0 ? 'warning' : 'success',
        },
        {
          id: 'overdue',
          label: 'Reforço vencido',
          value: overdue,
          description: 'exigem ação imediata',
          tone: overdue > 0 ? 'danger' : 'success',
        },
      ]}
    />
  );
}
