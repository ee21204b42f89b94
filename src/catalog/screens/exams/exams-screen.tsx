/*
 * Lays out the exams page: figures, search, filters, table, a line on synchronisation and the
 * dialog. A single call of `useExamsState` feeds them all, so a change made in one part shows in
 * the others. Filter controls send partial changes to that state and read their current values
 * back from `wanted`. The dialog is mounted only while the state holds something in `open`.
 */
import { useSyncStatus } from '@/app/app-state.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { WorklistPage } from '@/app/worklist-page.tsx';
import { EXAM_TYPE_LABELS } from '@/catalog/model/billables.ts';
import { EXAM_QUICK_FILTERS } from '@/catalog/model/exam-list.ts';
import { ListSummary, ListTools } from '@/catalog/widgets/list-tools.tsx';
import { formatDateTimeBR, MISSING_VALUE, pluralize } from '@/lib/formats.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { FigureRow, showToast } from '@/ui/index.ts';
import { ExamDialog } from './exam-dialog.tsx';
import { ExamsTable } from './exams-table.tsx';
import { type ExamsScreenState, useExamsState } from './use-exams-state.ts';

/**
 * The empty key stands for "no restriction" and matches the empty `type` and `status` that the
 * screen state starts with and returns to when filters are cleared.
 */
const TYPE_FILTERS = { '': 'Todos os tipos', ...EXAM_TYPE_LABELS } as const;
const STATUS_FILTERS = { '': 'Todos os status', ATIVO: 'Ativos', INATIVO: 'Inativos' } as const;

/**
 * Texts for the known synchronisation states. A status that is not a key here is shown as
 * 'Operacional' by `SyncLine`.
 */
const SYNC_LABELS = {
  idle: 'Aguardando',
  offline: 'Offline',
  pending: 'Com pendências locais',
  syncing: 'Sincronizando',
  synced: 'Sincronizado',
  degraded: 'Operação degradada',
  conflict: 'Com conflitos',
  error: 'Com erro',
};

/**
 * The dialog's key joins the exam id and the mode, so moving from view to edit, or to another
 * exam, mounts a fresh dialog instead of carrying over the step and form of the last one.
 */
export function ExamsModuleScreen() {
  const screen = useExamsState();
  const { counts, listed, wanted, filter, reload } = screen;
  return (
    <>
      <WorklistPage
        title="Exames"
        description="Catálogo de exames disponíveis nos atendimentos, com custo, venda e status."
        createLabel="Novo exame"
        onCreate={screen.create}
        onReload={async () => {
          // The message waits for the reload to settle; if the reload rejects, it is not shown.
          await reload();
          showToast('Exames recarregados da persistência local.', 'info');
        }}
        tools={
          <ListTools
            figures={<ExamFigures screen={screen} />}
            search={{
              id: 'exam-search',
              placeholder: 'Buscar por nome, código ou tipo',
              value: wanted.search,
              // Passes only the property that changed. `filter` merges it into the current
              // filters, so typing a search keeps the chosen type, status and quick filter.
              onChange: (search) => filter({ search }),
            }}
            label="Filtros rápidos de exames"
            quickFilters={EXAM_QUICK_FILTERS}
            quickFilter={wanted.quickFilter}
            onQuickFilter={(quickFilter) => filter({ quickFilter })}
            onClear={screen.clearFilters}
          >
            <CodeSelect
              id="exam-filter-type"
              aria-label="Tipo"
              labels={TYPE_FILTERS}
              value={wanted.type}
              onChange={(type) => filter({ type })}
            />
            <CodeSelect
              id="exam-filter-status"
              aria-label="Status"
              labels={STATUS_FILTERS}
              value={wanted.status}
              onChange={(status) => filter({ status })}
            />
          </ListTools>
        }
        listDescription="Worklist com leitura rápida, seleção direta e acesso imediato à ficha do exame."
        listed={
          <>
            <ListSummary title="Resumo">
              {listed.length} de {counts.all} · {counts.active} ativos · {counts['pending-sync']} a
              sincronizar
            </ListSummary>
            {pluralize(listed.length, 'exame listado', 'exames listados')}
          </>
        }
      >
        <ExamsTable screen={screen} />
        <SyncLine pending={counts['pending-sync']} />
      </WorklistPage>
      {screen.open && (
        <ExamDialog key={`${screen.open.exam?.id} ${screen.open.mode}`} open={screen.open} screen={screen} />
      )}
    </>
  );
}

/**
 * Combines two sources: the pending count comes from the exams on this screen, while the status
 * and the last consolidation come from `useSyncStatus`.
 */
function SyncLine({ pending }: { pending: number }) {
  const { syncStatus, syncSummary } = useSyncStatus();
  // The formatted text is compared with `MISSING_VALUE` below, so that a missing date reads as
  // 'ainda não consolidado' and not as a bare placeholder.
  const consolidated = formatDateTimeBR(syncSummary.updatedAt);
  return (
    <p className="erp-desc">
      Pendências locais: {pending} · Última consolidação:{' '}
      {consolidated === MISSING_VALUE ? 'ainda não consolidado' : consolidated} · Sincronização:{' '}
      {isKeyOf(SYNC_LABELS, syncStatus) ? SYNC_LABELS[syncStatus] : 'Operacional'}
    </p>
  );
}

/**
 * Each figure's id is also a quick filter value: selecting a figure sets that filter, and the
 * active filter marks its figure. The ids must therefore stay valid quick filters. The counts are
 * taken from the whole catalog, so they don't shrink when the list is filtered.
 */
function ExamFigures({ screen: { counts, wanted, filter } }: { screen: ExamsScreenState }) {
  // With 0 pending the figure takes the success tone; from 1 upwards it turns to a warning.
  const pending = counts['pending-sync'];
  return (
    <FigureRow
      selected={wanted.quickFilter}
      onSelect={(quickFilter) => filter({ quickFilter })}
      figures={[
        {
          id: 'active',
          label: 'Exames ativos',
          value: counts.active,
          description: `${counts.all} no catálogo`,
          tone: 'success',
        },
        {
          id: 'laboratorial',
          label: 'Laboratoriais',
          value: counts.laboratorial,
          description: 'exames de laboratório',
          tone: 'info',
        },
        {
          id: 'imagem',
          label: 'Imagem',
          value: counts.imagem,
          description: 'exames de imagem',
          tone: 'neutral',
        },
        {
          id: 'pending-sync',
          label: 'A sincronizar',
          value: pending,
          description: `${counts.ok} já sincronizados`,
          tone: pending > 0 ? 'warning' : 'success',
        },
      ]}
    />
  );
}
