/*
 * Shows the visits that wait for a batch, lets the user filter and tick them, and opens the review
 * in which the batch is closed. One `closing` object from useBatchClosing is handed down to the
 * parts of the screen, so the queue, the figures, the buttons and the dialog read the same
 * selection. Ticks and filters go back through the callbacks of that object, and the parts keep no
 * state of their own. After a batch was closed, `lastClosed` brings up the confirmation and the
 * button for its report.
 */
import { Layers } from 'lucide-react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { formatCurrencyBRL, formatDateBR, pluralize } from '@/lib/formats.ts';
import { BatchReportButton } from '@/printing/widgets/batch-report-button.tsx';
import {
  Badge,
  Button,
  type Column,
  DataTable,
  DateField,
  EmptyState,
  FigureRow,
  FootBar,
  Input,
  Page,
  PageHeader,
  Section,
} from '@/ui/index.ts';
import { BatchCloseReviewModal } from './batch-review-dialog.tsx';
import type { BatchPendingRow } from './load-batch-pending-rows.ts';
import { type BatchClosing, useBatchClosing } from './use-batch-closing.ts';
import './batch-closing.css';

export function BatchClosingModuleScreen() {
  const closing = useBatchClosing();
  const isPhone = useIsPhone();
  const { selection } = closing;
  // Compared with 0 before it is used as a condition below, because React would print a bare 0 on
  // the page.
  const count = selection.selectedIds.length;
  // Built once and placed in one of two spots: the page header on a wide window, the foot bar on a
  // phone. Both spots therefore offer the same buttons under the same conditions.
  const actions = <SelectionActions closing={closing} />;
  return (
    <Page className="batch-closing">
      <PageHeader
        kicker="Atendimentos"
        title="Fechamento em lote"
        description="Revise os atendimentos em status Em Lote, selecione o conjunto do mesmo cliente e confirme a cobrança consolidada com revisão antes da execução."
        actions={!isPhone && actions}
      />
      <BatchFigures closing={closing} />
      {closing.lastClosed && (
        <div className="batch-closed">
          <p role="status">
            <Badge tone="success">
              {pluralize(closing.lastClosed.closedCount, 'atendimento fechado', 'atendimentos fechados')} com
              sucesso.
            </Badge>
          </p>
          <BatchReportButton batchCloseId={closing.lastClosed.batchCloseId} />
        </div>
      )}
      <BatchFilters closing={closing} />
      <Section
        className="erp-worklist"
        title="Fila operacional"
        description="A seleção permanece focada em um fluxo curto: escolher, revisar e confirmar."
        actions={count > 0 && <Badge tone="info">{pluralize(count, 'selecionado', 'selecionados')}</Badge>}
      >
        <PendingVisits closing={closing} />
      </Section>
      {isPhone && <FootBar>{actions}</FootBar>}
      {closing.isReviewed && <BatchCloseReviewModal closing={closing} />}
    </Page>
  );
}

/**
 * Selecting and clearing stay possible without the permission to close; only the review needs
 * `mayClose` as well as at least one ticked visit. `selectVisible` is disabled while there are no
 * rows to take.
 */
function SelectionActions({ closing }: { closing: BatchClosing }) {
  const { selection, mayClose, openReview } = closing;
  const hasSelection = selection.selectedIds.length > 0;
  return (
    <>
      <Button disabled={selection.rows.length === 0} onClick={selection.selectVisible}>
        Selecionar itens visíveis
      </Button>
      <Button tone="ghost" disabled={!hasSelection} onClick={selection.clear}>
        Limpar seleção
      </Button>
      <Button tone="primary" disabled={!mayClose || !hasSelection} onClick={openReview}>
        Revisar fechamento
      </Button>
    </>
  );
}

/**
 * The eligible count is that of the rows in the table below, while count and total come from the
 * selection. Tones are left undefined at zero, so an empty selection looks neutral. A selection
 * whose visits add up to 0 still counts as selected, but its total gets no success tone.
 */
function BatchFigures({ closing }: { closing: BatchClosing }) {
  const { selection, mayClose } = closing;
  const count = selection.selectedIds.length;
  return (
    <FigureRow
      figures={[
        {
          id: 'eligible',
          label: 'Atendimentos elegíveis',
          value: selection.rows.length,
          description: 'em status de lote e ainda não faturados',
        },
        {
          id: 'selected',
          label: 'Selecionados',
          value: count,
          description: count > 0 ? 'prontos para revisão financeira' : 'selecione ao menos um atendimento',
          tone: count > 0 ? 'info' : undefined,
        },
        {
          id: 'total',
          label: 'Total do lote',
          value: formatCurrencyBRL(selection.selectedTotal),
          description: 'valor consolidado dos atendimentos marcados',
          tone: selection.selectedTotal > 0 ? 'success' : undefined,
        },
        {
          id: 'permission',
          label: 'Permissão operacional',
          value: mayClose ? 'Liberado' : 'Somente leitura',
          description: mayClose
            ? 'usuário autorizado para executar o fechamento'
            : 'sem permissão para concluir o lote',
          tone: mayClose ? 'success' : 'warning',
        },
      ]}
    />
  );
}

/**
 * Each field sends just the key it changes, for example `{ dateTo }`, and relies on `setFilter` to
 * keep the other two. The values are read back from `filters`, so these inputs are controlled by
 * the selection.
 */
function BatchFilters({ closing }: { closing: BatchClosing }) {
  const { filters, setFilter } = closing.selection;
  return (
    <search className="batch-filters" aria-label="Filtros de fechamento em lote">
      <Input
        label="Cliente"
        placeholder="Filtrar por cliente"
        value={filters.clientName}
        onChange={({ target }) => setFilter({ clientName: target.value })}
      />
      <DateField
        label="Data inicial"
        value={filters.dateFrom}
        onChange={(dateFrom) => setFilter({ dateFrom })}
      />
      <DateField label="Data final" value={filters.dateTo} onChange={(dateTo) => setFilter({ dateTo })} />
    </search>
  );
}

/**
 * The visit's number has to stay first: PendingVisits takes the first column apart from the rest
 * to put the state of the tick under it.
 */
const COLUMNS: readonly Column<BatchPendingRow>[] = [
  { id: 'number', title: 'Atendimento', width: 12, cell: ({ encounter }) => `#${encounter.encounterNumber}` },
  { id: 'date', title: 'Data', kind: 'date', cell: ({ encounter }) => formatDateBR(encounter.encounterDate) },
  { id: 'client', title: 'Cliente', width: 14, cell: ({ encounter }) => encounter.clientName },
  {
    id: 'animals',
    title: 'Animais',
    width: 16,
    spare: true,
    // A visit without animals gives an empty text here, which is the case that `missing` has its
    // wording for.
    cell: ({ encounter }) => encounter.animalNames.join(', '),
    missing: 'Sem animais vinculados',
  },
  { id: 'total', title: 'Total', kind: 'money', cell: ({ total }) => formatCurrencyBRL(total) },
];

/**
 * Loading, failure and an empty queue all go through the table. A failed reading takes the place
 * of the empty state, so the user gets a retry and isn't told that nothing is pending.
 */
function PendingVisits({ closing }: { closing: BatchClosing }) {
  const { rows, selectedIds, toggle, loading, hasFailed, reload } = closing.selection;
  // A set makes the check of a row a single lookup instead of a search through the selected ids
  // for each row.
  const ticked = new Set(selectedIds);
  const isTicked = ({ encounter }: BatchPendingRow) => ticked.has(encounter.id);
  // The first element may be undefined to the type checker, hence the condition where the columns
  // are put together again.
  const [number, ...columns] = COLUMNS;
  // Says in words what the tick shows, so the state of a row doesn't hang on the checkbox alone.
  const describeTick = (row: BatchPendingRow) =>
    isTicked(row) ? 'Incluído na revisão atual' : 'Disponível para fechamento';
  // The summary condenses a visit to client, date, animals and total. Its detail drops empty parts
  // before joining, so a visit without animals shows only its date, with no separator left hanging
  // behind it.
  return (
    <DataTable
      label="Atendimentos em lote"
      rows={rows}
      rowKey={({ encounter }) => encounter.id}
      columns={number ? [{ ...number, detail: describeTick }, ...columns] : columns}
      ticks={{
        isTicked,
        // The id used here must be the one that `isTicked` looks up and `rowKey` returns, or a
        // tick would land on another row than the one clicked.
        onTick: ({ encounter }) => toggle(encounter.id),
        // The visit's number tells the checkboxes apart for somebody who hears the label without
        // seeing the row.
        label: ({ encounter }) => `Selecionar atendimento ${encounter.encounterNumber}`,
      }}
      summary={({ encounter, total }) => ({
        title: encounter.clientName,
        detail: [formatDateBR(encounter.encounterDate), encounter.animalNames.join(', ')]
          .filter(Boolean)
          .join(' · '),
        status: <b>{formatCurrencyBRL(total)}</b>,
      })}
      loading={
        loading && {
          title: 'Carregando atendimentos',
          description: 'Os atendimentos pendentes de lote estão sendo consolidados para revisão.',
        }
      }
      empty={
        hasFailed ? (
          <ReadingFailure records="os atendimentos" onRetry={reload} />
        ) : (
          <EmptyState
            icon={<Layers className="icon" />}
            title="Nenhum atendimento pendente"
            description="Todos os atendimentos em lote já foram processados ou os filtros atuais não retornaram resultados."
          />
        )
      }
    />
  );
}
