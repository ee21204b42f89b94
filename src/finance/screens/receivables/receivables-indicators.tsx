import { formatCurrencyBRL, MISSING_VALUE, pluralize } from '@/lib/formats.ts';
import { MetricCard, MetricGrid } from '@/ui/index.ts';
import type { Receivables } from './use-receivables.ts';

/** Each narrows the list down, also together with another. They always count all rows, not only the filtered ones. */
export function ReceivablesIndicators({ list }: { list: Receivables }) {
  const { summary, filters, updateFilter, isComplete } = list;
  const figure = (amount: number, count: number) =>
    isComplete
      ? { value: formatCurrencyBRL(amount), description: pluralize(count, 'cobrança', 'cobranças') }
      : // The first rows alone would tell a clinic that hardly anybody owes it anything.
        { value: MISSING_VALUE, description: 'calculando…' };
  const showsOpen = filters.status === 'pending' || filters.status === 'partial';
  const showsPaid = filters.status === 'paid';
  return (
    <section aria-label="Indicadores">
      <MetricGrid>
        <MetricCard
          label="A receber"
          {...figure(summary.totalPending, summary.countPending)}
          tone="warning"
          active={showsOpen}
          onClick={() => updateFilter('status', showsOpen ? '' : 'pending')}
        />
        <MetricCard
          label="Vencido"
          {...figure(summary.totalOverdue, summary.countOverdue)}
          tone="danger"
          active={filters.overdue}
          onClick={() => updateFilter('overdue', !filters.overdue)}
        />
        <MetricCard
          label="Recebido no mês"
          {...figure(summary.totalPaid, summary.countPaid)}
          tone="success"
          active={showsPaid}
          onClick={() => updateFilter('status', showsPaid ? '' : 'paid')}
        />
      </MetricGrid>
    </section>
  );
}
