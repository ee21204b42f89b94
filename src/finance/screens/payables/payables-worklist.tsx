/*
 * Shows the payable titles left by the filters and lets a row be opened or settled. Titles, the
 * current time and the handlers arrive through `screen`, the object that `usePayables` returns, so
 * nothing is fetched or stored here. A row is described twice, as table cells and as a short
 * summary, and both use the same status badge and balance helper so that they agree. Choosing a
 * row calls `screen.select`; the settle buttons call `screen.settle` and appear just for titles
 * that `isUnsettled` accepts.
 */
import { BanknoteArrowUp } from 'lucide-react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { formatDueDay } from '@/finance/model/installment-texts.ts';
import { namePayable } from '@/finance/model/payable-list.ts';
import { payableOpenBalance } from '@/finance/model/payable-settlement.ts';
import { isPayableOverdue, isUnsettled } from '@/finance/model/payable-status.ts';
import {
  PAYABLE_STATUS_LABELS,
  PAYABLE_STATUS_TONES,
  type PayableTitle,
} from '@/finance/model/payable-title.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Badge, Button, type Column, DataTable, EmptyState, IconButton, StatusMark } from '@/ui/index.ts';
import type { Payables } from './use-payables.ts';

export function PayablesWorklist({ screen }: { screen: Payables }) {
  const isPhone = useIsPhone();
  const columns: readonly Column<PayableTitle>[] = [
    {
      id: 'supplier',
      title: 'Fornecedor',
      width: 15,
      cell: ({ supplierName }) => supplierName,
      // `||` rather than `??`, so that an empty name also falls back to the fixed text.
      detail: (title) => namePayable(title) || 'Título manual',
    },
    {
      id: 'source',
      title: 'Origem',
      width: 6,
      // Whatever is not 'xml_nfe' reads as manual, so a further source type needs its own case
      // here.
      cell: ({ sourceType }) => (sourceType === 'xml_nfe' ? 'XML NF-e' : 'Manual'),
      spare: true,
    },
    {
      id: 'part',
      title: 'Parcela',
      width: 4.5,
      cell: ({ installmentLabel }) => installmentLabel,
      spare: true,
    },
    {
      id: 'due',
      title: 'Vencimento',
      kind: 'date',
      // Takes the screen's `now` instead of a fresh date, so that the red mark follows the same
      // minute as the filters and the summary.
      cell: (title) => <PayableDueDate title={title} now={screen.now} />,
    },
    {
      id: 'open',
      title: 'Saldo',
      kind: 'money',
      cell: (title) => formatCurrencyBRL(payableOpenBalance(title)),
    },
    { id: 'status', title: 'Status', kind: 'status', cell: (title) => <PayableStatusBadge {...title} /> },
  ];
  // In the summary a balance of 0 gives way to the net amount: a paid title of R$ 300 reads R$
  // 300, not zero. The order of the `empty` cases matters: a failed reading comes first, because
  // its list may be empty too and would pass for having no titles. Then existing titles mean that
  // the filters hide them all.
  return (
    <DataTable
      label="Títulos a pagar"
      rows={screen.visibleTitles}
      rowKey={({ id }) => id}
      columns={columns}
      selectedKey={isPhone ? undefined : screen.shown?.id}
      summary={(title) => ({
        title: title.supplierName,
        detail: `${formatCurrencyBRL(payableOpenBalance(title) || title.netAmount)} · ${formatDueDay(title.dueAt)}`,
        status: <PayableStatusBadge {...title} />,
        action: isUnsettled(title.status) && (
          <IconButton
            icon={<BanknoteArrowUp className="icon icon--20" />}
            label={`Registrar baixa de ${title.supplierName}`}
            onClick={() => screen.settle(title)}
          />
        ),
      })}
      actions={(title) => (
        <>
          <Button
            size="sm"
            aria-label={`Selecionar título de ${title.supplierName}`}
            onClick={() => screen.select(title.id)}
          >
            Detalhes
          </Button>
          {isUnsettled(title.status) && (
            <Button size="sm" onClick={() => screen.settle(title)}>
              Registrar baixa
            </Button>
          )}
        </>
      )}
      actionsWidth={15}
      onOpen={({ id }) => screen.select(id)}
      loading={
        screen.loading && {
          title: 'Carregando títulos',
          description: 'Os lançamentos a pagar e seus saldos estão sendo consolidados.',
        }
      }
      empty={
        screen.hasFailed ? (
          <ReadingFailure records="os títulos a pagar" onRetry={screen.reload} />
        ) : screen.titles.length > 0 ? (
          <EmptyState
            title="Nenhum título encontrado"
            description="Ajuste a busca ou os filtros para localizar o título."
          />
        ) : (
          <EmptyState
            title="Nenhum título disponível"
            description="Os títulos aparecem aqui após importação XML ou lançamento manual."
          />
        )
      }
    />
  );
}

/**
 * Asks for `status` alone, so callers can spread a whole title into it.
 */
export function PayableStatusBadge({ status }: Pick<PayableTitle, 'status'>) {
  return (
    <Badge size="sm" tone={PAYABLE_STATUS_TONES[status]}>
      {PAYABLE_STATUS_LABELS[status]}
    </Badge>
  );
}

/**
 * Gives the bare day unless the title is overdue at `now`; the status counts as well as the date.
 */
export function PayableDueDate({ title, now }: { title: PayableTitle; now: Date }) {
  const date = formatDueDay(title.dueAt);
  return isPayableOverdue(title.dueAt, title.status, now) ? (
    <StatusMark tone="danger">{date}</StatusMark>
  ) : (
    date
  );
}
