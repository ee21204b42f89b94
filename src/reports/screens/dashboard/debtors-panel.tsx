/*
 * Shows which clients hold the overdue value. The debts are condensed by
 * computeDebtorConcentration, again only when the `debts` array changes, and the result picks one
 * of three faces: loading bars while there is no concentration, an empty state where it has no
 * rows, and the ranked list otherwise. The list hands RankedBar the amount of each row and the
 * largest among them, so the bars compare the rows with one another, not with the overall total.
 */
import { CircleCheck } from 'lucide-react';
import { useMemo } from 'react';
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import {
  computeDebtorConcentration,
  type DebtorConcentration,
} from '@/reports/model/debtor-concentration.ts';
import type { OverdueDebt } from '@/reports/model/overdue-debts.ts';
import { EmptyState, SurfaceCard } from '@/ui/index.ts';
import { LoadingBars, RankedBar } from './ranked-bar.tsx';

export function DebtorsPanel({ debts }: { debts: readonly OverdueDebt[] | undefined }) {
  // Undefined debts stay undefined here, which is what tells a list still being read from one
  // without rows.
  const concentration = useMemo(() => debts && computeDebtorConcentration(debts), [debts]);
  return (
    <SurfaceCard
      eyebrow="Cobrança · hoje"
      title="Quem concentra o valor vencido"
      description="Devedores ordenados por valor, para priorizar a cobrança."
    >
      {!concentration && <LoadingBars />}
      {concentration?.rows.length === 0 && (
        <EmptyState
          icon={<CircleCheck className="icon" />}
          title="Nenhuma cobrança vencida"
          description="Não há valor em atraso para priorizar."
        />
      )}
      {concentration && concentration.rows.length > 0 && <Debtors {...concentration} />}
    </SurfaceCard>
  );
}

function Debtors({ rows, othersCount, othersAmount, clientsFor80Percent }: DebtorConcentration) {
  // Math.max over no rows would give -Infinity, and the floor of 1 keeps the reference positive.
  // With amounts of 400 and 100 the largest is 400, so the second bar takes a quarter of the
  // width.
  const largest = Math.max(1, ...rows.map(({ amount }) => amount));
  return (
    <>
      <ul className="debtors" aria-label="Clientes com valor vencido, do maior para o menor">
        {rows.map(({ key, clientName, amount, chargeCount, oldestDaysOverdue }) => (
          <li key={key}>
            <b title={clientName}>{clientName}</b>
            <span className="money">{formatCurrencyBRL(amount)}</span>
            <RankedBar amount={amount} largest={largest} tone="danger" />
            <small>
              {pluralize(chargeCount, 'título', 'títulos')} · atraso máx.{' '}
              {pluralize(oldestDaysOverdue, 'dia', 'dias')}
            </small>
          </li>
        ))}
      </ul>
      {othersCount > 0 && (
        <p className="chart-note">
          + {pluralize(othersCount, 'outro cliente', 'outros clientes')} somando{' '}
          {formatCurrencyBRL(othersAmount)}
        </p>
      )}
      {clientsFor80Percent !== null && (
        <p className="chart-note">
          <b>{pluralize(clientsFor80Percent, 'cliente concentra', 'clientes concentram')}</b> 80% do valor
          vencido.
        </p>
      )}
    </>
  );
}
