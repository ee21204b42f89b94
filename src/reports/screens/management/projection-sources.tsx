/*
 * Lists the report's record counts by source, each with its label, in a fixed order.
 */
import { formatCount } from '@/lib/formats.ts';
import type { ReportSourceSummary } from '@/reports/model/report.ts';

/**
 * The order here is the order on screen. The type check ties each first entry to a field of the
 * summary, so a renamed field fails to compile instead of showing nothing.
 */
const SOURCES = [
  ['encounters', 'Atendimentos'],
  ['encounterItems', 'Itens'],
  ['charges', 'Títulos'],
  ['payments', 'Pagamentos'],
  ['payableTitles', 'Títulos a pagar'],
  ['inventoryMovements', 'Mov. estoque'],
  ['outboxItems', 'A sincronizar'],
] as const satisfies readonly (readonly [keyof ReportSourceSummary, string])[];

/** How many records the report was made of. */
export function ProjectionSources({ sources }: { sources: ReportSourceSummary }) {
  return (
    <dl className="reports__sources">
      {SOURCES.map(([field, label]) => (
        <div key={field}>
          <dt>{label}</dt>
          <dd>{formatCount(sources[field])}</dd>
        </div>
      ))}
    </dl>
  );
}
