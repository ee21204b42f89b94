import { formatCurrencyBRL, MISSING_VALUE, pluralize } from '@/lib/formats.ts';
import { type Figure, FigureRow } from '@/ui/index.ts';
import type { Receivables } from './use-receivables.ts';

type Indicator = 'pending' | 'overdue' | 'paid';

/** Each shows its rows when it is chosen. They always count all rows, not only the filtered ones. */
export function ReceivablesIndicators({ list }: { list: Receivables }) {
  const { summary, filters, updateFilter, isComplete } = list;
  const figure = (amount: number, count: number) =>
    isComplete
      ? { value: formatCurrencyBRL(amount), description: pluralize(count, 'cobrança', 'cobranças') }
      : // The first rows alone would tell a clinic that hardly anybody owes it anything.
        { value: MISSING_VALUE, description: 'calculando…' };
  const figures: readonly Figure<Indicator>[] = [
    {
      id: 'pending',
      label: 'A receber',
      tone: 'warning',
      ...figure(summary.totalPending, summary.countPending),
    },
    {
      id: 'overdue',
      label: 'Vencido',
      tone: 'danger',
      ...figure(summary.totalOverdue, summary.countOverdue),
    },
    {
      id: 'paid',
      label: 'Recebido no mês',
      tone: 'success',
      ...figure(summary.totalPaid, summary.countPaid),
    },
  ];
  const isOpenStatus = filters.status === 'pending' || filters.status === 'partial';
  const byStatus = isOpenStatus ? 'pending' : filters.status === 'paid' ? 'paid' : null;
  return (
    <section aria-label="Indicadores">
      <FigureRow
        figures={figures}
        selected={filters.overdue ? 'overdue' : byStatus}
        onSelect={(id) => {
          if (id === 'overdue') updateFilter('overdue', !filters.overdue);
          else updateFilter('status', byStatus === id ? '' : id);
        }}
      />
    </section>
  );
}
