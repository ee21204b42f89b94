import { joinClassNames } from '@/ui/index.ts';
import './charts.css';

/** What a bar stands for: each has its colour and its own texture, so that it can be told apart without colour. */
export type Series = 'net' | 'profit' | 'in' | 'paid' | 'open' | 'unbilled' | 'late' | 'count';

export interface LegendEntry {
  series: Series;
  label: string;
}

export function ChartLegend({ entries }: { entries: readonly LegendEntry[] }) {
  return (
    <ul className="chart-legend">
      {entries.map(({ series, label }) => (
        <li key={series}>
          <Swatch series={series} />
          {label}
        </li>
      ))}
    </ul>
  );
}

export function Swatch({ series }: { series: Series }) {
  return <i className={joinClassNames('chart-swatch', `series-${series}`)} aria-hidden="true" />;
}
