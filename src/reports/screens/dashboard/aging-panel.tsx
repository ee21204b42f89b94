/*
 * Shows how old the open receivables are, as a table of age bands with the overdue share and
 * average age below it. The panel computes the aging from the installments and the day it is
 * given, then chooses between loading bars, an empty state and the bands. The inner component only
 * formats figures that are already computed.
 */
import { CircleCheck } from 'lucide-react';
import { useMemo } from 'react';
import { formatCurrencyBRL, formatDateBR, MISSING_VALUE, pluralize } from '@/lib/formats.ts';
import { formatPercentLabel } from '@/reports/model/figure-texts.ts';
import type { OpenInstallment } from '@/reports/model/operational-report.ts';
import { computeReceivablesAging, type ReceivablesAging } from '@/reports/model/receivables-aging.ts';
import { EmptyState, SurfaceCard } from '@/ui/index.ts';
import { LoadingBars, RankedBar } from './ranked-bar.tsx';

interface AgingPanelProps {
  /**
   * Undefined means not loaded yet and shows the loading bars; an empty list is a real answer.
   */
  installments: readonly OpenInstallment[] | undefined;
  today: string;
}

export function AgingPanel({ installments, today }: AgingPanelProps) {
  // Recomputed only when the list reference or the day changes, so a caller that builds a new
  // array on each render defeats the memo. Undefined passes through uncomputed.
  const aging = useMemo(
    () => installments && computeReceivablesAging(installments, today),
    [installments, today],
  );
  return (
    <SurfaceCard
      eyebrow="Carteira · hoje"
      title="Envelhecimento do que está em aberto"
      description="Há quanto tempo cada real em aberto venceu. Independe do período filtrado."
    >
      {!aging && <LoadingBars />}
      {aging?.openCount === 0 && (
        <EmptyState
          icon={<CircleCheck className="icon" />}
          title="Nenhum valor em aberto"
          description="Toda a carteira está quitada — não há o que envelhecer."
        />
      )}
      {aging && aging.openCount > 0 && <AgeBands aging={aging} />}
    </SurfaceCard>
  );
}

/**
 * Divides each band by totalOpen, so it relies on the panel rendering it only when something is
 * open.
 */
function AgeBands({ aging }: { aging: ReceivablesAging }) {
  const { buckets, totalOpen, totalOverdue, overdueShare, weightedAverageAge } = aging;
  // Bars are scaled to the largest band, while the percentages refer to the whole: with bands of
  // 200 and 50, the first sets the scale at 200 yet reads 80%. The floor of 1 keeps the scale
  // above zero when all bands are 0.
  const largest = Math.max(1, ...buckets.map(({ amount }) => amount));
  // A null average age shows the missing-value text rather than 0 days, so "none" isn't mistaken
  // for "overdue since today". Otherwise it is rounded to whole days, 12.6 becoming 13.
  return (
    <>
      <table className="aging">
        <caption className="sr">
          Valor em aberto por faixa de atraso, em {formatDateBR(aging.referenceDate)}
        </caption>
        <tbody>
          {buckets.map(({ label, tone, amount, count }) => (
            <tr key={label}>
              <th scope="row">{label}</th>
              <td>
                <RankedBar amount={amount} largest={largest} tone={tone} />
              </td>
              <td className="money">{formatCurrencyBRL(amount)}</td>
              <td>
                {pluralize(count, 'título', 'títulos')} · {formatPercentLabel((amount / totalOpen) * 100)}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      <p className="chart-note">
        <b>Vencido</b> {formatCurrencyBRL(totalOverdue)} de {formatCurrencyBRL(totalOpen)} (
        {formatPercentLabel(overdueShare)} da carteira)
      </p>
      <p className="chart-note">
        <b>Idade média do vencido</b>{' '}
        {weightedAverageAge === null
          ? MISSING_VALUE
          : `${pluralize(Math.round(weightedAverageAge), 'dia', 'dias')} (ponderada por valor)`}
      </p>
    </>
  );
}
