/*
 * Lists the installments of a charge with what is due, paid and still open on each. The columns
 * and the short summary share `numberOf`, `openPartOf` and `InstallmentStatus`, so both forms of a
 * row give the same number, balance and status.
 */
import { openPartOf } from '@/finance/model/charge-balance.ts';
import { currentStatusOf, formatDueDay } from '@/finance/model/installment-texts.ts';
import { INSTALLMENT_STATUS_LABELS } from '@/finance/model/receivable-labels.ts';
import type { Installment } from '@/finance/model/receivables.ts';
import { formatCurrencyBRL, formatDateBR, MISSING_VALUE } from '@/lib/formats.ts';
import { Badge, type Column, DataTable } from '@/ui/index.ts';
import { Amount } from './amount.tsx';

/**
 * Needs an entry for each status that `currentStatusOf` can return, as the badge looks its tone up
 * here.
 */
const TONES = {
  paid: 'success',
  overdue: 'danger',
  partial: 'warning',
  open: 'info',
  cancelled: 'info',
} as const;

/**
 * Can live outside the component because the cells depend on their row alone. `numberOf` is
 * declared further down, which works because function declarations are hoisted.
 */
const COLUMNS: readonly Column<Installment>[] = [
  { id: 'number', title: 'Parcela', width: 4.5, cell: numberOf },
  { id: 'due', title: 'Vencimento', kind: 'date', width: 6.5, cell: ({ dueAt }) => formatDueDay(dueAt) },
  {
    id: 'amount',
    title: 'Valor',
    kind: 'money',
    width: 7.5,
    // `isOwed` makes the amount bold, except that `Amount` tests for zero first and mutes it.
    cell: ({ totalDue }) => <Amount value={totalDue} isOwed />,
  },
  {
    id: 'paid',
    title: 'Pago',
    kind: 'money',
    width: 7.5,
    cell: ({ paidAmount }) => <Amount value={paidAmount} />,
  },
  {
    id: 'open',
    title: 'Saldo',
    kind: 'money',
    width: 7.5,
    // Worked out from the installment, not read from a field; a settled one gives 0 and appears
    // muted.
    cell: (each) => <Amount value={openPartOf(each)} isOwed />,
  },
  { id: 'status', title: 'Status', kind: 'status', cell: (each) => <InstallmentStatus each={each} /> },
  {
    id: 'paidAt',
    title: 'Pagamento',
    kind: 'date',
    width: 6.5,
    // An unpaid installment yields an empty text, for which `missing` supplies the placeholder.
    cell: ({ paidAt }) => (paidAt ? formatDateBR(paidAt) : ''),
    missing: MISSING_VALUE,
  },
];

export function InstallmentsTable({ installments }: { installments: readonly Installment[] }) {
  return (
    <section>
      <h3>Parcelas</h3>
      <DataTable
        label="Parcelas"
        rows={installments}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        summary={(each) => ({
          title: `${numberOf(each)} · ${formatDueDay(each.dueAt)} · ${formatCurrencyBRL(each.totalDue)}`,
          detail: `Pago ${formatCurrencyBRL(each.paidAmount)} · Saldo ${formatCurrencyBRL(openPartOf(each))}`,
          status: <InstallmentStatus each={each} />,
        })}
        empty={null}
      />
    </section>
  );
}

/**
 * The second installment of six reads "2/6".
 */
function numberOf({ installmentNumber, totalInstallments }: Installment): string {
  return `${installmentNumber}/${totalInstallments}`;
}

function InstallmentStatus({ each }: { each: Installment }) {
  // Derived through `currentStatusOf` instead of taken from the record, and used for both tone and
  // label so that they cannot disagree.
  const status = currentStatusOf(each);
  return (
    <Badge size="sm" tone={TONES[status]}>
      {INSTALLMENT_STATUS_LABELS[status]}
    </Badge>
  );
}
