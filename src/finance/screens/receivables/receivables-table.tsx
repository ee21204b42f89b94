/*
 * Lists the visible charges, with a column layout and a short summary form for each row, and hands
 * clicks on to useChargeWork. Lateness is judged against the same day that the filters and the
 * summary use. A row may stand for a batch of installments; its batchTexts then replace the plain
 * total and due date. What the table shows when it is empty depends on whether reading failed,
 * nothing exists yet or the filters leave nothing.
 */
import { BanknoteArrowDown, Search } from 'lucide-react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { formatDueDay } from '@/finance/model/installment-texts.ts';
import { RECEIVABLE_STATUS_LABELS } from '@/finance/model/receivable-labels.ts';
import { isReceivableOverdue } from '@/finance/model/receivable-list.ts';
import type { ReceivableRow } from '@/finance/model/receivable-row.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Button, type Column, DataTable, EmptyState, IconButton, StatusMark } from '@/ui/index.ts';
import { Amount } from './amount.tsx';
import type { ChargeWork } from './use-charge-work.ts';
import type { Receivables } from './use-receivables.ts';

/**
 * The keys are the charge statuses, used to look up the tone directly; as const keeps the values
 * as literal tones instead of plain strings.
 */
export const CHARGE_STATUS_TONES = {
  pending: 'warning',
  partial: 'info',
  paid: 'success',
  cancelled: 'neutral',
} as const;

interface ReceivablesTableProps {
  list: Receivables;
  work: ChargeWork;
}

export function ReceivablesTable({ list, work }: ReceivablesTableProps) {
  const { visibleRows, today } = list;
  // Lateness isn't a status of its own: it is derived from the row and today, so a row can turn
  // late at midnight without being written.
  const isLate = (row: ReceivableRow) => isReceivableOverdue(row, today);
  // A quick check for the buttons only, made on the row as listed. openPayment reads the stored
  // charge again and also turns down cancelled or replaced ones.
  const takesPayments = ({ status }: ReceivableRow) => work.canRegisterPayments && status !== 'paid';
  const columns: readonly Column<ReceivableRow>[] = [
    { id: 'visit', title: 'Atendimento', width: 11, cell: (row) => row.encounterNumber },
    { id: 'client', title: 'Cliente', width: 16, cell: (row) => row.clientName },
    {
      id: 'total',
      title: 'Total / Parcelas',
      kind: 'money',
      width: 10,
      // A batch shows its plan text, a single charge its total amount.
      cell: (row) => row.batchTexts?.plan ?? formatCurrencyBRL(row.totalAmount),
    },
    {
      id: 'paid',
      title: 'Pago',
      kind: 'money',
      cell: (row) => <Amount value={row.paidAmount} />,
      spare: true,
    },
    { id: 'open', title: 'Saldo', kind: 'money', cell: (row) => <Amount value={row.remaining} isOwed /> },
    {
      id: 'due',
      title: 'Vencimento',
      kind: 'date',
      width: 9.5,
      // The cell takes the first due text and the detail the second, which is undefined when there
      // is only one date.
      cell: (row) => <DueDate row={row} isLate={isLate(row)} />,
      detail: (row) => listDueTexts(row)[1],
    },
    {
      id: 'status',
      title: 'Status',
      kind: 'status',
      width: 9,
      cell: (row) => <ChargeStatusMark {...row} />,
      // Filled only for a batch; a single charge has no second line under its status.
      detail: (row) => row.batchTexts?.status,
    },
  ];
  // In the summary, a remaining amount of 0 falls back to the total: a settled charge of 300 shows
  // 300, an open one with 120 left shows 120. The late mark takes the place of the status there,
  // and a pending charge that isn't late shows no mark at all, as that is the ordinary case.
  return (
    <>
      {visibleRows.length > 0 && (
        <p className="receivables-guide">
          Clique no atendimento para abrir os detalhes ou use “Baixar” para registrar o recebimento.
        </p>
      )}
      <DataTable
        label="Cobranças"
        rows={visibleRows}
        rowKey={({ id }) => id}
        columns={columns}
        summary={(row) => ({
          title: row.clientName,
          detail: (
            <>
              {formatCurrencyBRL(row.remaining || row.totalAmount)} · {formatDueDay(row.dueAt)}
              <br />
              {row.encounterNumber}
            </>
          ),
          status: isLate(row) ? (
            <StatusMark tone="danger">Vencida</StatusMark>
          ) : (
            row.status !== 'pending' && <ChargeStatusMark {...row} />
          ),
          action: takesPayments(row) && (
            <IconButton
              icon={<BanknoteArrowDown className="icon icon--20" />}
              label={`Baixar cobrança de ${row.clientName}`}
              onClick={() => work.openPayment(row.id)}
            />
          ),
        })}
        actions={(row) => (
          <>
            <Button
              size="sm"
              aria-label={`Abrir detalhes da cobrança ${row.encounterNumber}`}
              onClick={() => work.openDetail(row.id)}
            >
              Detalhes
            </Button>
            <Button size="sm" disabled={!takesPayments(row)} onClick={() => work.openPayment(row.id)}>
              Baixar
            </Button>
          </>
        )}
        actionsWidth={11}
        onOpen={(row) => work.openDetail(row.id)}
        loading={
          list.loading && {
            title: 'Carregando cobranças…',
            description: 'Saldos e vencimentos estão sendo lidos.',
          }
        }
        empty={<NoReceivables list={list} />}
      />
    </>
  );
}

/**
 * Takes just the status, so that a whole row can be spread into it.
 */
function ChargeStatusMark({ status }: Pick<ReceivableRow, 'status'>) {
  return <StatusMark tone={CHARGE_STATUS_TONES[status]}>{RECEIVABLE_STATUS_LABELS[status]}</StatusMark>;
}

/** One below the other: beside the first, a second date would stand in the status. */
function listDueTexts({ batchTexts, dueAt }: ReceivableRow): readonly string[] {
  // The separator must have a space on both sides, so the slashes within a date don't split it:
  // "10/05 · 10/06" gives "10/05" and "10/06". Without batch texts, the row's own due date is the
  // only entry.
  return batchTexts?.due.split(/ [·/] /) ?? [formatDueDay(dueAt)];
}

function DueDate({ row, isLate }: { row: ReceivableRow; isLate: boolean }) {
  // The first text only; the column's detail shows the other one.
  const [text] = listDueTexts(row);
  if (!isLate) return text;
  return (
    <StatusMark tone="danger" className="late-date">
      {text}
    </StatusMark>
  );
}

/**
 * The order of the checks matters. A failed reading can leave the list empty too, and must not be
 * reported as a clinic without charges.
 */
function NoReceivables({ list }: { list: Receivables }) {
  if (list.hasFailed) return <ReadingFailure records="as cobranças" onRetry={list.reload} />;
  // These are the rows before filtering. If there are some and the table is still empty, the
  // filters are the reason, and clearing them helps.
  if (list.rows.length === 0) {
    return (
      <EmptyState
        title="Nenhuma cobrança encontrada"
        description="Nenhuma cobrança foi gerada ainda. Finalize atendimentos para alimentar o financeiro."
      />
    );
  }
  return (
    <EmptyState
      icon={<Search className="icon" />}
      title="Nenhuma cobrança encontrada"
      description="Nenhuma cobrança corresponde aos filtros aplicados."
      actions={<Button onClick={list.clearFilters}>Limpar filtros</Button>}
    />
  );
}
