/*
 * Shows four figures on the payable titles, all taken from the summary on the screen object. Only
 * the overdue card can be clicked: it sets the same quick filter that the filter bar shows.
 */
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import { MetricCard, MetricGrid } from '@/ui/index.ts';
import type { Payables } from './use-payables.ts';

/**
 * Tones follow the counts, not the sums: two overdue titles give danger, none gives success. The
 * last card joins two separate counts, so 2 partial and 5 from XML read "2/5", which is not a
 * fraction.
 */
export function PayablesIndicators({ screen }: { screen: Payables }) {
  // Clicking the overdue card again sets the same value and does not switch the filter off; that
  // is done from the filter bar.
  const { summary, filters, updateFilters } = screen;
  return (
    <MetricGrid>
      <MetricCard
        label="Saldo a pagar"
        value={formatCurrencyBRL(summary.totalPending)}
        description={pluralize(summary.countPending, 'título pendente', 'títulos pendentes')}
        tone={summary.countPending > 0 ? 'warning' : 'success'}
      />
      <MetricCard
        label="Vencidos"
        value={formatCurrencyBRL(summary.totalOverdue)}
        description={pluralize(summary.countOverdue, 'título vencido', 'títulos vencidos')}
        tone={summary.countOverdue > 0 ? 'danger' : 'success'}
        active={filters.quick === 'overdue'}
        onClick={() => updateFilters({ quick: 'overdue' })}
      />
      <MetricCard
        label="Vencem hoje"
        value={summary.dueToday}
        description="compromissos com vencimento no dia"
        tone={summary.dueToday > 0 ? 'warning' : 'success'}
      />
      <MetricCard
        label="Parciais/XML"
        value={`${summary.partial}/${summary.fromXml}`}
        description="baixas parciais e títulos de XML"
        tone={summary.partial > 0 ? 'warning' : 'info'}
      />
    </MetricGrid>
  );
}
