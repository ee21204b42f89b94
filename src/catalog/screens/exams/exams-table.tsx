/*
 * Lists the filtered exams in a table and decides what to say when there are no rows. Rows, counts
 * and loading state come from the screen state, and opening a row goes back to it through `view`,
 * which shows the exam in the dialog. An empty table can mean a failed reading, filters that match
 * nothing or an empty catalog, and each case gets its own message.
 */
import { Plus } from 'lucide-react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { EXAM_STATUS_LABELS, EXAM_TYPE_LABELS, type Exam } from '@/catalog/model/billables.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Badge, Button, type Column, DataTable, EmptyState } from '@/ui/index.ts';
import type { ExamsScreenState } from './use-exams-state.ts';

/**
 * Kept outside the component, so the table gets the same array on each render. The cells depend on
 * the exam alone.
 */
const COLUMNS: readonly Column<Exam>[] = [
  { id: 'name', title: 'Exame', width: 16, cell: ({ name }) => name, detail: ({ code }) => code },
  {
    id: 'type',
    title: 'Tipo',
    kind: 'status',
    width: 9,
    cell: ({ type }) => (
      <Badge size="sm" tone="info">
        {EXAM_TYPE_LABELS[type]}
      </Badge>
    ),
  },
  { id: 'cost', title: 'Custo base', kind: 'money', cell: ({ baseCost }) => formatCurrencyBRL(baseCost) },
  { id: 'price', title: 'Venda', kind: 'money', cell: ({ salePrice }) => formatCurrencyBRL(salePrice) },
  {
    id: 'status',
    title: 'Status',
    kind: 'status',
    cell: ({ status }) => (
      <Badge size="sm" tone={status === 'ATIVO' ? 'success' : 'neutral'}>
        {EXAM_STATUS_LABELS[status]}
      </Badge>
    ),
  },
];

/**
 * The rows arrive already filtered. `loading` is either false or the texts to show meanwhile. The
 * row itself and its button lead to the same view.
 */
export function ExamsTable({ screen }: { screen: ExamsScreenState }) {
  return (
    <DataTable
      label="Exames"
      rows={screen.listed}
      rowKey={({ id }) => id}
      columns={COLUMNS}
      summary={(exam) => ({
        title: exam.name,
        detail: `${exam.code} · ${EXAM_TYPE_LABELS[exam.type]}`,
        status: formatCurrencyBRL(exam.salePrice),
      })}
      actions={(exam) => (
        <Button
          size="sm"
          aria-label={`Abrir ficha de ${exam.name || 'exame sem nome'}`}
          onClick={() => screen.view(exam)}
        >
          Abrir
        </Button>
      )}
      actionsWidth={6}
      onOpen={screen.view}
      loading={
        screen.loading && {
          title: 'Carregando exames',
          description: 'O catálogo de exames está sendo preparado.',
        }
      }
      empty={<NoExams screen={screen} />}
    />
  );
}

function NoExams({ screen }: { screen: ExamsScreenState }) {
  // Must come before the count is read: after a failure with no records the count is 0 too, and
  // the user would be told that the catalog is empty.
  if (screen.hasFailed) return <ReadingFailure records="os exames" onRetry={screen.reload} />;
  // Looks at the whole catalog, not the list. With 12 exams and none listed, the filters are the
  // cause; with 0 exams, the text invites the user to create the first.
  const isFiltered = screen.counts.all > 0;
  return (
    <EmptyState
      title={isFiltered ? 'Nenhum exame encontrado' : 'Nenhum exame cadastrado'}
      description={
        isFiltered
          ? 'Ajuste os filtros para localizar o exame desejado.'
          : 'Cadastre o primeiro exame para uso nos atendimentos.'
      }
      actions={
        <Button icon={<Plus className="icon" />} onClick={screen.create}>
          Novo exame
        </Button>
      }
    />
  );
}
