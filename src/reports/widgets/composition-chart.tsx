/*
 * Draws the parts of a financial total as one bar, with a legend of amounts and percentages
 * beneath. Widths and percentages are worked out once for all parts, and the bar and the legend
 * both read from that list. Without any positive value an empty state takes the chart's place.
 */
import { Layers } from 'lucide-react';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { formatPercentLabel } from '@/reports/model/figure-texts.ts';
import { roundPercentagesLargestRemainder } from '@/reports/model/percentages.ts';
import { EmptyState } from '@/ui/index.ts';
import { type LegendEntry, Swatch } from './chart-legend.tsx';

export interface CompositionPart extends LegendEntry {
  value: number;
}

/** A part at least this wide, in percent of the bar, has room for its percentage. */
const ROOM_FOR_TEXT = (46 / 320) * 100;

/** What the whole is made of, as one bar with its legend. */
export function FinancialCompositionChart({ parts }: { parts: readonly CompositionPart[] }) {
  const values = parts.map(({ value }) => value);
  // A negative part counts as zero: 60, -20 and 40 make 100, with widths of 60, 0 and 40.
  const total = values.reduce((sum, value) => sum + Math.max(0, value), 0);
  // Leaving here also keeps the widths below from being divided by zero.
  if (total === 0)
    return (
      <EmptyState
        icon={<Layers className="icon" aria-hidden="true" />}
        title="Sem valores no período"
        description="Não há recebido, a receber ou vencido para compor o gráfico."
      />
    );
  // Rounded together so that the labels add up; three equal parts rounded singly to 33 would make
  // 99.
  const percentages = roundPercentagesLargestRemainder(values);
  const shown = parts.map((part, index) => ({
    ...part,
    width: (Math.max(0, part.value) / total) * 100,
    percent: formatPercentLabel(percentages[index] ?? 0),
  }));
  // The bar leaves out parts without width, but the legend still lists them with their amount.
  return (
    <div className="composition">
      <div role="img" aria-label="Gráfico de composição financeira do período" className="composition__bar">
        {shown
          .filter(({ width }) => width > 0)
          .map(({ series, label, value, width, percent }) => (
            <span key={series} style={{ width: `${width}%` }} title={`${label}: ${formatCurrencyBRL(value)}`}>
              {width >= ROOM_FOR_TEXT && percent}
              <i className={`series-${series}`} />
            </span>
          ))}
      </div>
      <ul>
        {shown.map(({ series, label, value, percent }) => (
          <li key={series}>
            <Swatch series={series} />
            <span>{label}</span>
            <span className="money">{formatCurrencyBRL(value)}</span>
            <span>{percent}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
