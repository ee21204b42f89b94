/*
 * Lists the fiscal notes under three filters and lets the user open one. Filter changes and
 * selections go up to the shared screen object, which returns the notes already filtered, so
 * nothing is filtered here. Loading, failure and an empty list are each given their own message.
 * NoteStatus is exported because the detail view shows the same badge.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import type { NotaFiscal } from '@/finance/model/fiscal.ts';
import { formatMonth, listMonthsOf, nameNote } from '@/finance/model/nota-fiscal-list.ts';
import { NOTA_FISCAL_STATUS_LABELS, NOTA_FISCAL_STATUS_TONES } from '@/finance/model/nota-fiscal-rules.ts';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import { Badge, Button, type Column, DataTable, EmptyState } from '@/ui/index.ts';
import type { Invoices } from './use-invoices.ts';

/**
 * The empty key means no restriction and comes first in the list. pending_transmission must follow
 * the spread, since a later property replaces an earlier one with the same key; placed before it,
 * the label from NOTA_FISCAL_STATUS_LABELS would win if it has that key.
 */
const STATUS_FILTERS = {
  '': 'Todos',
  ...NOTA_FISCAL_STATUS_LABELS,
  pending_transmission: 'Pendente de transmissão',
};
/**
 * The keys are the values written to filters.tipo, so they have to match what the note filter
 * compares; the labels are free to change.
 */
const TYPE_FILTERS = { '': 'Todos', nfe: 'NF-e', nfse: 'NFS-e' };

/**
 * Kept at module level because the columns depend on nothing in the component, so the table
 * receives the same array on every render.
 */
const COLUMNS: readonly Column<NotaFiscal>[] = [
  {
    id: 'note',
    title: 'Nota',
    width: 10,
    // Wrapped in an arrow function because nameNote takes an optional second argument. Passed
    // directly, it would receive whatever else the table hands to cell.
    cell: (nota) => nameNote(nota),
    detail: ({ protocolo }) => protocolo || 'Sem protocolo',
  },
  { id: 'client', title: 'Cliente', width: 12, cell: ({ clientName }) => clientName },
  {
    id: 'month',
    title: 'Competência',
    width: 7,
    // The table shows the formatted month, while the period filter works on the keys supplied by
    // listMonthsOf.
    cell: ({ competencia }) => formatMonth(competencia),
    spare: true,
  },
  {
    id: 'date',
    title: 'Emissão',
    kind: 'date',
    cell: ({ dataEmissao }) => formatDateBR(dataEmissao),
    spare: true,
  },
  {
    id: 'net',
    title: 'Valor líquido',
    kind: 'money',
    cell: ({ valorLiquido }) => formatCurrencyBRL(valorLiquido),
  },
  { id: 'status', title: 'Status', kind: 'status', width: 11, cell: (nota) => <NoteStatus {...nota} /> },
];

export function InvoicesTable({ screen }: { screen: Invoices }) {
  // On a phone no row is marked: selected falls back to a first note, so a row would look chosen
  // although no detail is open.
  const isPhone = useIsPhone();
  // Each control sends only its own field, and updateFilters merges it, so the other two filters
  // keep their values.
  const { filters, updateFilters } = screen;
  return (
    <>
      <search className="fiscal-filters" aria-label="Filtros de notas fiscais">
        <CodeSelect
          label="Status"
          labels={STATUS_FILTERS}
          value={filters.status}
          onChange={(status) => updateFilters({ status })}
        />
        <CodeSelect
          label="Período"
          labels={{ '': 'Todos', ...listMonthsOf(screen.notes) }}
          value={filters.periodo}
          onChange={(periodo) => updateFilters({ periodo })}
        />
        <CodeSelect
          label="Tipo"
          labels={TYPE_FILTERS}
          value={filters.tipo}
          onChange={(tipo) => updateFilters({ tipo })}
        />
      </search>
      <DataTable
        label="Notas fiscais"
        rows={screen.visibleNotes}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        selectedKey={isPhone ? undefined : screen.selected?.id}
        summary={(nota) => ({
          title: nota.clientName,
          detail: `${nameNote(nota)} · ${formatCurrencyBRL(nota.valorLiquido)}`,
          status: <NoteStatus {...nota} />,
        })}
        actions={(nota) => (
          <Button
            size="sm"
            aria-label={`Selecionar ${nameNote(nota, ' ')}`}
            onClick={() => screen.select(nota.id)}
          >
            Detalhes
          </Button>
        )}
        actionsWidth={6}
        onOpen={({ id }) => screen.select(id)}
        loading={
          screen.loading && { title: 'Carregando notas fiscais', description: 'As notas estão sendo lidas.' }
        }
        empty={
          screen.hasFailed ? (
            <ReadingFailure records="as notas fiscais" onRetry={screen.reload} />
          ) : (
            <EmptyState
              title="Nenhuma nota encontrada"
              description="Ajuste os filtros ou emita uma nova NFS-e."
              actions={<Button onClick={screen.draft}>Nova NFS-e</Button>}
            />
          )
        }
      />
    </>
  );
}

/**
 * Needs only the status, though callers spread a whole note into it. Label and tone are looked up
 * by the same key, so a new status needs an entry in both tables.
 */
export function NoteStatus({ status }: Pick<NotaFiscal, 'status'>) {
  return (
    <Badge size="sm" tone={NOTA_FISCAL_STATUS_TONES[status]}>
      {NOTA_FISCAL_STATUS_LABELS[status]}
    </Badge>
  );
}
