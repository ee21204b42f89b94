/*
 * Draws three money figures of the day's snapshot, each with a bar on one shared scale, so that
 * their lengths can be compared. Without a snapshot the amounts are skeletons and the bars are
 * empty.
 */
import { formatCurrencyBRL } from '@/lib/formats.ts';
import type { DashboardSnapshot } from '@/reports/model/dashboard-snapshot.ts';
import { QuantityBar, Section, Skeleton } from '@/ui/index.ts';

const FIGURES = [
  { field: 'revenueThisMonth', label: 'Recebido no mês', tone: 'success' },
  { field: 'pendingChargesTotal', label: 'A receber em aberto', tone: 'warning' },
  { field: 'overdueChargesTotal', label: 'Vencido acumulado', tone: 'danger' },
] as const;

/** Even a small amount leaves something to see. */
const SHORTEST_BAR = 6 / 240;

export function OperationalSummary({ day }: { day: DashboardSnapshot | undefined }) {
  // The factor leaves headroom: the largest figure fills 1 / 1.1 of its bar, about 91%. With 1000,
  // 500 and 0 the scale is 1100 and the shares are 0.91, 0.45 and 0. The floor of 1 keeps the
  // scale positive while nothing is read.
  const scale = Math.max(1, ...FIGURES.map(({ field }) => day?.[field] ?? 0)) * 1.1;
  return (
    <Section title="Resumo financeiro operacional">
      <dl
        className="operational-summary"
        aria-label="Resumo operacional: recebido no mês, a receber em aberto e vencido acumulado"
      >
        {FIGURES.map(({ field, label, tone }) => {
          const amount = day?.[field] ?? 0;
          return (
            <div key={field}>
              <dt>{label}</dt>
              <dd className="money">{day ? formatCurrencyBRL(amount) : <Skeleton width={132} />}</dd>
              <QuantityBar share={amount > 0 ? Math.max(SHORTEST_BAR, amount / scale) : 0} tone={tone} />
            </div>
          );
        })}
      </dl>
    </Section>
  );
}
