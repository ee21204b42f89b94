/*
 * Turns a filtered report into two rows of figure cards: the headline amounts, and net revenue
 * split by item type. The money comes ready-made from the summary, so nothing is added up here;
 * the code formats, labels and picks a tone. The number of analysed items is taken from the length
 * of the filtered rows instead. The sync counts pass through the exported tone helper, whose
 * undefined result the card replaces by a neutral tone.
 */
import { formatCount, formatCurrencyBRL } from '@/lib/formats.ts';
import { formatPercent } from '@/reports/model/figure-texts.ts';
import { ITEM_TYPE_LABELS, ITEM_TYPES, type ReportSummary } from '@/reports/model/report.ts';
import type { FilteredReport } from '@/reports/model/report-filters.ts';
import { type Figure, FigureRow, Section } from '@/ui/index.ts';

export function HeadlineFigures({ view: { summary, rows } }: { view: FilteredReport }) {
  const { pendingSyncCount, failedSyncCount, estimatedCostAmount } = summary;
  // The note carries its own leading separator because it is glued straight behind the markup. At
  // zero it is an empty text, and the profit card then ends with the markup.
  const costNote =
    estimatedCostAmount > 0 ? ` · custo estimado ${formatCurrencyBRL(estimatedCostAmount)}` : '';
  const figures: readonly Figure<string>[] = [
    {
      id: 'net',
      label: 'Receita líquida',
      value: formatCurrencyBRL(summary.netRevenue),
      description: `${formatCount(summary.salesCount)} venda(s) · ticket médio ${formatCurrencyBRL(summary.averageTicket)}`,
      tone: 'success',
    },
    {
      id: 'profit',
      label: 'Lucro bruto',
      value: formatCurrencyBRL(summary.grossProfit),
      description: `Margem ${formatPercent(summary.marginPercent)} · markup ${formatPercent(summary.markupPercent)}${costNote}`,
      tone: summary.grossProfit < 0 ? 'danger' : 'success',
    },
    {
      id: 'received',
      label: 'Recebido no período',
      value: formatCurrencyBRL(summary.receivedAmount),
      description: 'Entradas financeiras vinculadas no período',
      tone: 'info',
    },
    {
      id: 'open',
      label: 'Faturado em aberto',
      value: formatCurrencyBRL(summary.openReceivableAmount),
      description: 'Cobranças ativas ainda não quitadas',
      tone: summary.openReceivableAmount > 0 ? 'warning' : 'success',
    },
    {
      id: 'unbilled',
      label: 'Sem cobrança',
      value: formatCurrencyBRL(summary.unbilledAmount),
      description: 'Lançado em competência sem título ativo',
      tone: summary.unbilledAmount > 0 ? 'warning' : 'success',
    },
    {
      id: 'items',
      label: 'Itens analisados',
      value: formatCount(rows.length),
      description: `${pendingSyncCount} pendente(s) · ${failedSyncCount} falha(s)/conflito(s)`,
      tone: syncTone(pendingSyncCount, failedSyncCount) ?? 'neutral',
    },
  ];
  return (
    <div className="reports__headline">
      <FigureRow figures={figures} />
    </div>
  );
}

/** None where all has been sent. */
export function syncTone(pending: number, failed: number) {
  // Failure outranks waiting: 2 pending with 1 failed gives danger, 2 pending with 0 failed gives
  // warning.
  if (failed > 0) return 'danger';
  return pending > 0 ? 'warning' : undefined;
}

/**
 * Builds the summary's field names from the item type, so a type called product reads
 * productRevenue and productProfit. A type added to the list therefore needs both fields and a
 * label. Travel stands outside that list: its card is appended last, and its description gives the
 * charged amount without a profit.
 */
export function RevenueByType({ summary }: { summary: ReportSummary }) {
  const travel = formatCurrencyBRL(summary.travelRevenue);
  const figures = ITEM_TYPES.map((type) => {
    const revenue = formatCurrencyBRL(summary[`${type}Revenue`]);
    const label = ITEM_TYPE_LABELS[type];
    const profit = formatCurrencyBRL(summary[`${type}Profit`]);
    return { id: type, label, value: revenue, description: `${label}: ${revenue} · lucro ${profit}` };
  });
  return (
    <Section className="reports__further" title="Receita líquida por tipo de item">
      <FigureRow<string>
        figures={[
          ...figures,
          {
            id: 'travel',
            label: 'Deslocamento',
            value: travel,
            description: `Km cobrado (faturamento): ${travel}`,
          },
        ]}
      />
    </Section>
  );
}
