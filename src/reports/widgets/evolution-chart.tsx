/*
 * Draws each bucket as a stacked bar of money in an SVG, with a smaller bar for its encounters on
 * a second axis below. The chart component finds the highest stack and the highest count first and
 * hands them to each bar as common scales, so that bars can be compared. STACK decides both the
 * order of the segments and what enters a total. One sentence per bucket, built in a single place,
 * serves as the tooltip, as the text after a tap and as the list beside the drawing, which itself
 * carries only one general label.
 */
import { ChartColumn } from 'lucide-react';
import { useId, useState } from 'react';
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import { formatCompactCurrency } from '@/reports/model/figure-texts.ts';
import type { ReportBucket } from '@/reports/model/operational-report.ts';
import { EmptyState, PlainButton } from '@/ui/index.ts';
import { ChartLegend, type LegendEntry } from './chart-legend.tsx';

const LEGEND: readonly LegendEntry[] = [
  { series: 'paid', label: 'Recebido' },
  { series: 'open', label: 'A receber' },
  { series: 'late', label: 'Vencido' },
  { series: 'count', label: 'Atendimentos' },
];

/** From the axis upwards. */
const STACK = [
  { field: 'overdue', series: 'late' },
  { field: 'receivable', series: 'open' },
  { field: 'revenue', series: 'paid' },
] as const;

const WIDTH = 640;
/**
 * In units of the viewBox, where y grows downwards. Money bars rise from y 150 to about 18 (150 -
 * 132), count bars from 208 to 174 (208 - 34).
 */
const PLOT = { left: 72, right: 620, axis: 150, height: 132, countAxis: 208, countHeight: 34 };
/** Up to so many, each bar carries its amount and its label. */
const FEW = 12;

export function FinancialEvolutionChart({ points }: { points: readonly ReportBucket[] }) {
  // A url(#id) is looked up in the whole page, so two charts need different ids for their
  // patterns.
  const hatchId = useId();
  const [tapped, setTapped] = useState('');
  // The leading 0 matters when there are no points: Math.max of nothing is -Infinity, which the
  // test for zero below would let through.
  const highest = Math.max(0, ...points.map(stackOf));
  const mostVisits = Math.max(0, ...points.map(({ encounters }) => encounters));
  // Both must be zero, so a period with encounters but no money still gets its chart. No points at
  // all also ends here, which keeps the division by points.length below from meeting a zero.
  if (highest === 0 && mostVisits === 0)
    return (
      <EmptyState
        icon={<ChartColumn className="icon" aria-hidden="true" />}
        title="Sem valores no período"
        description="Não há recebido, a receber ou vencido para exibir na evolução financeira."
      />
    );

  // With encounters but no amounts, highest is 0. A scale of 1 then avoids 0 / 0 and keeps the
  // three grid values, 1, 0.5 and 0, distinct as keys.
  const scale = Math.max(1, highest);
  // Twelve points give slots of 548 / 12, about 45.7, and the first bar is centred half a slot in,
  // at about 94.8.
  const slot = (PLOT.right - PLOT.left) / points.length;
  return (
    <div className="evolution">
      <div className="evolution__scroll">
        <div>
          <svg
            viewBox={`0 0 ${WIDTH} 230`}
            role="img"
            aria-label="Gráfico de evolução financeira com recebido, a receber e vencido no período selecionado"
          >
            <pattern
              id={hatchId}
              width="4"
              height="4"
              patternUnits="userSpaceOnUse"
              patternTransform="rotate(45)"
            >
              <rect className="hatch-ground" width="4" height="4" />
              <rect className="hatch-line" width="2.6" height="4" />
            </pattern>
            {[scale, scale / 2, 0].map((value) => (
              <ScaleLine key={value} value={value} scale={scale} />
            ))}
            <text x={PLOT.left} y="166">
              Atendimentos
            </text>
            <line className="axis" x1={PLOT.left} x2={PLOT.right} y1={PLOT.countAxis} y2={PLOT.countAxis} />
            {mostVisits > 0 && (
              <text className="at-end" x="64" y="182">
                {mostVisits}
              </text>
            )}
            {points.map((point, index) => (
              <Bucket
                key={point.key}
                point={point}
                center={PLOT.left + slot * (index + 0.5)}
                width={barWidth(slot, points.length)}
                scale={scale}
                mostVisits={mostVisits}
                isLabelled={isLabelled(index, points.length)}
                hasTotal={points.length <= FEW}
                hatch={`url(#${hatchId})`}
              />
            ))}
          </svg>
          {/* The browser's own tooltips need a mouse: a tap writes the same below the chart. */}
          <div className="evolution__taps" aria-hidden="true">
            {points.map((point) => (
              <PlainButton
                key={point.key}
                tabIndex={-1}
                title={describe(point)}
                onClick={() => setTapped(describe(point))}
              />
            ))}
          </div>
        </div>
      </div>
      {tapped && <p className="evolution__tapped">{tapped}</p>}
      <ChartLegend entries={LEGEND} />
      <ul className="sr">
        {points.map((point) => (
          <li key={point.key}>{`${describe(point)}.`}</li>
        ))}
      </ul>
    </div>
  );
}

interface BucketProps {
  point: ReportBucket;
  center: number;
  width: number;
  scale: number;
  mostVisits: number;
  isLabelled: boolean;
  hasTotal: boolean;
  hatch: string;
}

function Bucket({ point, center, width, scale, mostVisits, isLabelled, hasTotal, hatch }: BucketProps) {
  const x = center - width / 2;
  // Moves up with each segment, so the segments must be computed in the order of STACK. Afterwards
  // it is the upper edge of the whole bar, where the total is placed. With scale 1000, 250 overdue
  // and 750 received give heights 33 and 99, at y 117 and 18.
  let top = PLOT.axis;
  const segments = STACK.filter(({ field }) => point[field] > 0).map(({ field, series }) => {
    // A positive amount gets at least 2 units: 1 of 1000 would otherwise round to nothing.
    const height = Math.max(2, Math.round((point[field] / scale) * PLOT.height));
    top -= height;
    return { series, height, y: top };
  });
  // Zero is handled apart, so that it gets no bar instead of the minimum of 2, and so that 0 / 0
  // cannot arise when mostVisits is 0.
  const visits = point.encounters
    ? Math.max(2, Math.round((point.encounters / mostVisits) * PLOT.countHeight))
    : 0;
  // The total stands 6 units above the bar but never higher than y 16: a bar that reaches y 18
  // would put it at 12.
  return (
    <>
      {segments.map(({ series, height, y }) => (
        <rect
          key={series}
          className={`bar-${series}`}
          fill={series === 'late' ? hatch : undefined}
          x={x}
          y={y}
          width={width}
          height={height}
          rx="1"
        />
      ))}
      {hasTotal && segments.length > 0 && (
        <text className="total" x={center} y={Math.max(16, top - 6)}>
          {formatCompactCurrency(stackOf(point))}
        </text>
      )}
      {visits > 0 && (
        <rect className="bar-count" x={x} y={PLOT.countAxis - visits} width={width} height={visits} rx="1" />
      )}
      {isLabelled && (
        <text className="in-middle" x={center} y="224">
          {point.label}
        </text>
      )}
    </>
  );
}

function ScaleLine({ value, scale }: { value: number; scale: number }) {
  const y = PLOT.axis - (value / scale) * PLOT.height;
  return (
    <>
      <line className={value === 0 ? 'axis' : 'grid'} x1={PLOT.left} x2={PLOT.right} y1={y} y2={y} />
      <text className="at-end" x="64" y={y + 4}>
        {formatCompactCurrency(value)}
      </text>
    </>
  );
}

/**
 * Negative amounts count as 0, just as the bar leaves them out, so the total equals what is drawn.
 */
function stackOf(point: ReportBucket): number {
  return STACK.reduce((total, { field }) => total + Math.max(0, point[field]), 0);
}

/**
 * Takes 68% of the slot, at most 34, with a floor of 18 for up to 14 bars and 10 beyond. Twelve
 * bars are about 31 wide, thirty about 12.4.
 */
function barWidth(slot: number, count: number): number {
  return Math.max(count <= 14 ? 18 : 10, Math.min(34, slot * 0.68));
}

/**
 * Beyond FEW, about six evenly spaced labels remain, plus the last. With 30 points the step is 5:
 * indexes 0, 5, 10, 15, 20, 25 and 29.
 */
function isLabelled(index: number, count: number): boolean {
  return count <= FEW || index === 0 || index === count - 1 || index % Math.ceil(count / 6) === 0;
}

function describe({ label, revenue, receivable, overdue, encounters }: ReportBucket): string {
  const amounts = [
    `recebido ${formatCurrencyBRL(revenue)}`,
    `a receber ${formatCurrencyBRL(receivable)}`,
    `vencido ${formatCurrencyBRL(overdue)}`,
    pluralize(encounters, 'atendimento', 'atendimentos'),
  ];
  return `${label}: ${amounts.join(', ')}`;
}
