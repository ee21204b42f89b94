/*
 * Puts the clinical queue page together: status figures, filters, export, batch closing and the
 * table. The page calls the worklist hook once and passes the result down, so a filter chosen in
 * one part shows in all of them and the ticks made in the table reach the batch toolbar. Figures
 * and export wait until the list is complete, since partial rows would give wrong numbers. The
 * table, in contrast, shows what is already there.
 */
import { useState } from 'react';
import { resolveCompanyKmRate } from '@/admin/model/company-profile.ts';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { useModuleNavigation } from '@/app/navigation.ts';
import { attempt } from '@/app/outcomes.ts';
import { useIsPhone } from '@/app/window-width.ts';
import { WorklistPage } from '@/app/worklist-page.tsx';
import { buildBatchClosingUrl } from '@/encounters/domain/widgets/batch-closing-link.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { formatCount, MISSING_VALUE, pluralize } from '@/lib/formats.ts';
import { ActionBar, Button, ContentStack, ErrorState, FigureRow } from '@/ui/index.ts';
import type { Reopening } from '../use-reopen.ts';
import { EncounterFilters } from './encounter-filters.tsx';
import { EncountersTable } from './encounters-table.tsx';
import { exportEncounters } from './export-encounters.ts';
import { type EncounterWorklist, useEncounterWorklist } from './use-encounter-worklist.ts';
import './encounters-worklist.css';

interface EncountersWorklistProps {
  /**
   * Passed straight on to the table, as are the other props.
   */
  reopening: Reopening;
  /** The visit that was just left. */
  lastId: string | undefined;
  onOpen: (encounterId: string) => void;
  onCreate: () => void;
}

/** All visits, newest first. */
export function EncountersWorklist(props: EncountersWorklistProps) {
  // The filters and ticks are state inside this hook. A second call in a child would create a
  // separate set that does not follow this one, so children take `list` as a prop.
  const list = useEncounterWorklist();
  const isPhone = useIsPhone();
  // Once a month somebody closes a batch: on a phone its buttons would stand above the visits all the other days.
  const isBatching = !isPhone || list.filters.status === 'batch_pending' || list.tickedIds.size > 0;
  // The warning appears only when a failed update leaves older records to look at; with none, the
  // table shows the failure itself. The batch toolbar needs an eligible visit among the filtered
  // ones, whatever the screen width.
  return (
    <WorklistPage
      title="Fila clínica"
      description="Worklist operacional com KPIs do domínio, busca rápida, filtros por criticidade e acesso direto à ficha clínica."
      createLabel="Novo atendimento"
      onCreate={props.onCreate}
      onReload={list.reload}
      reloadName="Atualizar fila"
      tools={
        <ContentStack>
          <EncounterFigures list={list} />
          <EncounterFilters list={list} />
        </ContentStack>
      }
      listed={
        <span className="encounters-listed">
          {list.loading
            ? 'Atualizando fila clinica...'
            : pluralize(list.visible.length, 'atendimento listado', 'atendimentos listados')}
          <ExportButton list={list} />
        </span>
      }
    >
      {list.hasFailed && list.total > 0 && (
        <ErrorState
          tone="warning"
          title="Falha ao atualizar a fila"
          description="A lista abaixo pode estar desatualizada."
          actions={<Button onClick={list.reload}>Tentar novamente</Button>}
        />
      )}
      {isBatching && list.eligible.length > 0 && <BatchToolbar list={list} />}
      <EncountersTable list={list} {...props} />
    </WorklistPage>
  );
}

const EVERYWHERE = 'no recorte global da fila';

/**
 * The ids are statuses: they serve as the key for `countOf` and as the filter value when a figure
 * is picked, so they must match `EncounterStatus`.
 */
const FIGURES = [
  { id: 'quote', label: 'Orçamentos', description: EVERYWHERE },
  { id: 'in_progress', label: 'Em atendimento', description: EVERYWHERE, tone: 'info' },
  {
    id: 'batch_pending',
    label: 'Lote pendente',
    description: 'elegíveis para fechamento em lote',
    tone: 'warning',
  },
  { id: 'completed', label: 'Finalizados', description: EVERYWHERE, tone: 'success' },
  { id: 'batch_finalized', label: 'Lote faturado', description: 'já faturados em lote', tone: 'success' },
] as const;

/**
 * Clicking the chosen figure again lifts the status filter. Unlike the quick buttons, a figure
 * leaves batch-only as it was. The counts come from all visits and not from the filtered ones, so
 * choosing a figure does not change the numbers.
 */
function EncounterFigures({ list }: { list: EncounterWorklist }) {
  const { filters, countOf, isComplete, updateFilters } = list;
  return (
    <FigureRow
      selected={filters.status || null}
      onSelect={(status) => updateFilters({ status: filters.status === status ? '' : status })}
      // The first rows alone would tell of a clinic with hardly any visits.
      figures={FIGURES.map((figure) => ({
        ...figure,
        value: isComplete ? countOf(figure.id) : MISSING_VALUE,
      }))}
    />
  );
}

function ExportButton({ list: { visible, isComplete, registries } }: { list: EncounterWorklist }) {
  // The same rate that the table uses for its amounts, so the exported totals agree with those on
  // screen.
  const kmRate = resolveCompanyKmRate(useAppField('companyProfile'));
  const [isExporting, setIsExporting] = useState(false);

  // The button shows as loading from the first click until the attempt has settled. The flag is
  // cleared after `attempt` rather than inside its callback, so a failure within the export does
  // not skip it.
  async function exportVisible() {
    setIsExporting(true);
    await attempt(async () => {
      // Exports the rows that the filters leave, in the order of the list, not the whole clinic.
      await exportEncounters(visible, registries, kmRate);
      return {};
    }, 'Não foi possível exportar os atendimentos agora.');
    setIsExporting(false);
  }

  return (
    <Button
      size="sm"
      tone="ghost"
      // A table of the first rows alone would pass for the whole.
      disabled={!isComplete || visible.length === 0}
      loading={isExporting}
      onClick={exportVisible}
    >
      Exportar (CSV)
    </Button>
  );
}

/** Takes the chosen visits to the closing of their batch. */
function BatchToolbar({
  list: { eligible, tickedIds, tickEligible, clearTicks },
}: {
  list: EncounterWorklist;
}) {
  const { user } = useCurrentUser();
  const navigate = useModuleNavigation();
  // The two numbers have different scopes: ticks outlive a filter change, while the eligible
  // visits are those in sight. With 5 ticked and a filter that leaves 2 eligible, it reads 5 of 2,
  // and closing takes all 5 along. Selecting the eligible ones replaces the ticks instead of
  // adding to them. The closing button is left out without the permission and disabled without
  // ticks.
  return (
    <section className="encounter-batch" aria-label="Seleção para lote">
      <p>
        {formatCount(tickedIds.size)} selecionados de {formatCount(eligible.length)} elegíveis para lote
      </p>
      <ActionBar>
        <Button size="sm" tone="ghost" onClick={tickEligible}>
          Selecionar elegíveis
        </Button>
        {tickedIds.size > 0 && (
          <Button size="sm" tone="ghost" onClick={clearTicks}>
            Limpar seleção
          </Button>
        )}
        {can(user, 'atendimentos.batchclose.execute') && (
          <Button
            size="sm"
            disabled={tickedIds.size === 0}
            onClick={() => navigate('batch-closing', { href: buildBatchClosingUrl([...tickedIds]) })}
          >
            Fechar em lote
          </Button>
        )}
      </ActionBar>
    </section>
  );
}
