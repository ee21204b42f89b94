/*
 * Draws the report's days as a list, with a bar for each kind of amount. One table of series feeds
 * the legend, the bars and the common scale, so they can't drift apart. The days pass through a
 * row window that decides which are rendered, while the scale is worked out beforehand from all of
 * them.
 */
import { useRef } from 'react';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { formatDay } from '@/reports/model/figure-texts.ts';
import type { ReportTimePoint } from '@/reports/model/report.ts';
import { ChartLegend, type Series } from '@/reports/widgets/chart-legend.tsx';
import { InlineEmptyState, joinClassNames, RowGap, Section, useRowWindow } from '@/ui/index.ts';

/**
 * A new entry adds a legend mark and a bar to each day, and it also counts towards the common
 * scale. Its field must hold a number, since the scale takes its absolute value.
 */
const SERIES = [
  { series: 'net', label: 'Receita', field: 'netRevenue' },
  { series: 'profit', label: 'Lucro', field: 'grossProfit' },
  { series: 'in', label: 'Recebido', field: 'receivedAmount' },
  { series: 'open', label: 'Em aberto', field: 'openReceivableAmount' },
  { series: 'unbilled', label: 'Sem cobrança', field: 'unbilledAmount' },
] as const satisfies readonly { series: Series; label: string; field: keyof ReportTimePoint }[];

interface ReportTimelineProps {
  points: readonly ReportTimePoint[];
  isFiltered: boolean;
}

/**
 * The filter flag changes just the wording of the description; the points arrive already
 * recalculated.
 */
export function ReportTimeline({ points, isFiltered }: ReportTimelineProps) {
  return (
    <Section
      title="Gráfico operacional"
      description={
        isFiltered
          ? 'Evolução de receita, lucro e recebimentos recalculada pelos filtros atuais.'
          : 'Evolução de receita líquida, lucro bruto e recebimentos no período.'
      }
      actions={points.length > 0 && <ChartLegend entries={SERIES} />}
    >
      {points.length > 0 ? (
        <Days points={points} />
      ) : (
        <InlineEmptyState tone="info">
          Nenhum ponto temporal encontrado para os filtros atuais.
        </InlineEmptyState>
      )}
    </Section>
  );
}

/** A year has hundreds of days with five bars each: only those in sight are drawn. */
function Days({ points }: Pick<ReportTimelineProps, 'points'>) {
  const list = useRef<HTMLOListElement>(null);
  // The dates identify the rows to the window, and also serve as React keys below, so a date must
  // not occur twice. The gaps before and after the slice take the height of the days left out.
  const { from, to, above, below } = useRowWindow(
    list,
    points.map(({ date }) => date),
    undefined,
  );
  // Measured over all points, not the slice in sight, so bars keep their length while scrolling.
  // Absolute values let a large loss set the scale too. Starting from 1 keeps the division in
  // barLength sound when there are no amounts but zeros.
  const highest = points.reduce(
    (most, point) => Math.max(most, ...SERIES.map(({ field }) => Math.abs(point[field]))),
    1,
  );
  return (
    <section aria-label="Evolução por período filtrado">
      <ol ref={list} className="timeline">
        <RowGap as="li" height={above} />
        {points.slice(from, to).map((point) => (
          <li key={point.date}>
            <b>{formatDay(point.date)}</b>
            {SERIES.map((series) => (
              <Bar key={series.series} {...series} point={point} highest={highest} />
            ))}
          </li>
        ))}
        <RowGap as="li" height={below} />
      </ol>
    </section>
  );
}

type BarProps = (typeof SERIES)[number] & { point: ReportTimePoint; highest: number };

/**
 * A negative value trades its series colour class for the one marking it as negative, and its bar
 * is as long as that of the same positive amount. The track is read out as an image with label,
 * day and amount.
 */
function Bar({ series, label, field, point, highest }: BarProps) {
  const value = point[field];
  const amount = formatCurrencyBRL(value);
  return (
    <div
      className={joinClassNames(
        'timeline__bar',
        value < 0 ? 'series-late is-negative' : `series-${series}`,
        value === 0 && 'is-zero',
      )}
    >
      <span>{label}</span>
      <span className="money">{amount}</span>
      <span
        className="timeline__track"
        role="img"
        aria-label={`${label} em ${formatDay(point.date)}: ${amount}`}
      >
        <i style={{ width: `${barLength(value, highest)}%` }} />
      </span>
    </div>
  );
}

/** In steps of five percent. */
function barLength(value: number, highest: number): number {
  // Rounded to a whole percent first, then to the nearest five: 430 of 1000 is 43 percent, and 43
  // / 5 = 8.6 becomes 9, so 45. At 2 percent the length is 0, at 3 percent it is 5.
  const percent = Math.min(100, Math.round((Math.abs(value) / highest) * 100));
  return Math.round(percent / 5) * 5;
}
