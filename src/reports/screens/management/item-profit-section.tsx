/*
 * Shows revenue, cost and profit per item as a table, with a shorter summary form for each row.
 * The column definitions and the summary draw on the same small helpers, so cost sources, profit
 * and status read alike in both forms. Those helpers work from a single row and keep no state. The
 * period, basis and time of calculation in the heading come from the report, while the rows are
 * handed in separately by the caller.
 */
import { formatCount, formatCurrencyBRL } from '@/lib/formats.ts';
import { formatMoment, formatPercent, formatPeriod } from '@/reports/model/figure-texts.ts';
import {
  BASIS_LABELS,
  ITEM_TYPE_LABELS,
  type ManagementReport,
  type ReportItemRow,
} from '@/reports/model/report.ts';
import { Badge, type Column, DataTable, EmptyState, Section } from '@/ui/index.ts';
import { ItemLine } from './item-line.tsx';

/**
 * The rows are a separate prop because the screen passes the filtered ones; the report is used
 * just for the heading.
 */
interface ItemProfitSectionProps {
  report: ManagementReport;
  rows: readonly ReportItemRow[];
}

export function ItemProfitSection({ report: { period, generatedAt }, rows }: ItemProfitSectionProps) {
  return (
    <Section
      title="Receita e lucro por item"
      description={`Período ${formatPeriod(period)} · Base ${BASIS_LABELS[period.basis]} · Atualizado ${formatMoment(generatedAt)}`}
    >
      <section className="reports__region" aria-label="Tabela de lucro por item">
        <DataTable
          label="Receita, custo e lucro por produto, serviço e exame no período filtrado."
          rows={rows}
          rowKey={({ itemKey }) => itemKey}
          columns={COLUMNS}
          summary={summarizeRow}
          empty={
            <EmptyState
              title="Nenhum item encontrado"
              description="Ajuste período, base, tipo ou busca para visualizar lucratividade por item."
            />
          }
        />
      </section>
    </Section>
  );
}

/**
 * Read when the table renders, after the whole module has run, so it may stand below the component
 * and refer to functions declared further down.
 */
const COLUMNS: readonly Column<ReportItemRow>[] = [
  { id: 'type', title: 'Tipo', width: 5.2, cell: ({ itemType }) => ITEM_TYPE_LABELS[itemType] },
  {
    id: 'item',
    title: 'Item',
    width: 14.8,
    cell: ({ itemName }) => <b>{itemName}</b>,
    detail: (row) => `${row.itemCode} · ${describeCostSources(row)}`,
  },
  {
    id: 'quantity',
    title: 'Qtd.',
    kind: 'number',
    width: 4.5,
    cell: ({ quantity }) => formatCount(quantity),
  },
  {
    id: 'price',
    title: 'Venda un.',
    kind: 'money',
    width: 6.7,
    // An average over the row: net revenue divided by quantity, not a list price.
    cell: (row) => formatCurrencyBRL(perUnit(row.netRevenue, row)),
    spare: true,
  },
  {
    id: 'net',
    title: 'Receita líquida',
    kind: 'money',
    width: 8,
    cell: ({ netRevenue }) => <b>{formatCurrencyBRL(netRevenue)}</b>,
  },
  {
    id: 'unit-cost',
    title: 'Custo un.',
    kind: 'money',
    width: 6.7,
    cell: (row) => formatCurrencyBRL(perUnit(row.costAmount, row)),
    spare: true,
  },
  {
    id: 'cost',
    title: 'Custo total',
    kind: 'money',
    width: 7.5,
    cell: ({ costAmount }) => formatCurrencyBRL(costAmount),
  },
  { id: 'profit', title: 'Lucro', kind: 'money', width: 7.5, cell: (row) => <Profit {...row} /> },
  {
    id: 'margin',
    title: 'Margem',
    kind: 'number',
    width: 5.5,
    cell: ({ marginPercent }) => formatPercent(marginPercent),
    spare: true,
  },
  {
    id: 'markup',
    title: 'Markup',
    kind: 'number',
    width: 6,
    cell: ({ markupPercent }) => formatPercent(markupPercent),
    spare: true,
  },
  { id: 'status', title: 'Status', kind: 'status', width: 9.3, cell: (row) => <CostStatus {...row} /> },
];

/**
 * The status is left undefined when the row has no cost problem, so the summary omits the "OK"
 * that the table's status column would show.
 */
function summarizeRow(row: ReportItemRow) {
  return {
    title: <ItemLine text={row.itemName} figure={formatCurrencyBRL(row.netRevenue)} />,
    detail: <ItemLine text={`${row.itemCode} · ${describeCostSources(row)}`} figure={<Profit {...row} />} />,
    status: findCostProblem(row) && <CostStatus {...row} />,
  };
}

/**
 * Takes just the profit, yet callers spread the whole row into it. A loss gets its own class; zero
 * counts as no loss.
 */
function Profit({ grossProfit }: Pick<ReportItemRow, 'grossProfit'>) {
  return (
    <span className={grossProfit < 0 ? 'reports__loss' : undefined}>{formatCurrencyBRL(grossProfit)}</span>
  );
}

/**
 * A quantity of zero gives 0 rather than Infinity or NaN, which would end up in the money text.
 * Otherwise 150 over a quantity of 3 gives 50.
 */
function perUnit(amount: number, { quantity }: ReportItemRow): number {
  return quantity === 0 ? 0 : amount / quantity;
}

/**
 * Each count above zero adds its word, and the false entries are dropped before joining. Counts of
 * 2 from inventory, 0 from snapshots and 1 from the catalog give "Custo: estoque + cadastro
 * atual"; three zeros give "Custo: ausente".
 */
function describeCostSources(row: ReportItemRow): string {
  const sources = [
    row.inventoryCostCount > 0 && 'estoque',
    row.snapshotCostCount > 0 && 'snapshot',
    row.catalogCostFallbackCount > 0 && 'cadastro atual',
  ].filter(Boolean);
  return `Custo: ${sources.join(' + ') || 'ausente'}`;
}

/**
 * The order is the ranking: a row has one badge, so the gravest problem must be tested first. With
 * 1 sale below cost and 2 missing costs, the row says "Abaixo do custo" and the missing ones go
 * unmentioned.
 */
function findCostProblem(row: ReportItemRow) {
  if (row.belowCostCount > 0) return { tone: 'danger', text: 'Abaixo do custo' } as const;
  if (row.missingCostCount > 0) return { tone: 'warning', text: 'Custo ausente' } as const;
  if (row.catalogCostFallbackCount > 0) return { tone: 'warning', text: 'Custo estimado' } as const;
  return undefined;
}

/**
 * Uses the same ranking as the row summary, and falls back to plain text instead of a badge when
 * nothing is wrong.
 */
function CostStatus(row: ReportItemRow) {
  const problem = findCostProblem(row);
  return problem ? (
    <Badge size="sm" tone={problem.tone}>
      {problem.text}
    </Badge>
  ) : (
    'OK'
  );
}
