/*
 * Presents the figures of a charge: who owes it, its status, the sums, the due date and a bar for
 * the paid share. Sums and status are read from `row`, while creation date, notes and batch link
 * come from `charge`. The lines for credit, payment condition and notes appear only when there is
 * something to tell.
 */
import { AT_ONCE } from '@/encounters/domain/model/agreed-terms.ts';
import { formatDueDay } from '@/finance/model/installment-texts.ts';
import { nameCharge, type ReceivableDetail } from '@/finance/model/receivable-detail.ts';
import { RECEIVABLE_STATUS_LABELS } from '@/finance/model/receivable-labels.ts';
import { isReceivableOverdue } from '@/finance/model/receivable-list.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { formatCurrencyBRL, formatDateTimeBR } from '@/lib/formats.ts';
import { Badge, Fact, Facts, QuantityBar, StatusMark } from '@/ui/index.ts';
import { CHARGE_STATUS_TONES } from './receivables-table.tsx';

interface ChargeFactsProps {
  detail: ReceivableDetail;
  /** What the client paid above the charge. */
  creditAmount: number;
}

export function ChargeFacts({ detail, creditAmount }: ChargeFactsProps) {
  const { row, charge, paymentCondition } = detail;
  // Formatted once, since the same text is used with and without the overdue mark.
  const due = formatDueDay(row.dueAt);
  // The bar shows paid over total, so R$ 50 of R$ 200 gives 0.25. A total of 0 counts as full,
  // because 0 / 0 would be NaN. The payment condition is left out when it equals `AT_ONCE`, as
  // there are then no terms worth a line. Whether the due date is marked depends on today's local
  // date, taken anew at each render.
  return (
    <div className="charge-facts">
      <Facts>
        <Fact label={charge.batchCloseId ? 'Lote' : 'Atendimento'}>{nameCharge(detail)}</Fact>
        <Fact label="Cliente">{row.clientName}</Fact>
        <Fact label="Status">
          <Badge size="sm" tone={CHARGE_STATUS_TONES[row.status]}>
            {RECEIVABLE_STATUS_LABELS[row.status]}
          </Badge>
        </Fact>
        <Fact label="Criada em">{formatDateTimeBR(charge.createdAt)}</Fact>
      </Facts>
      <dl className="charge-sums">
        <Sum label="Valor total" amount={row.totalAmount} />
        <Sum label="Pago" amount={row.paidAmount} />
        <Sum label="Saldo" amount={row.remaining} isDeciding />
        <div>
          <dt>Vencimento</dt>
          <dd className="charge-sums__due">
            {isReceivableOverdue(row, todayLocalDate()) ? <StatusMark tone="danger">{due}</StatusMark> : due}
          </dd>
        </div>
      </dl>
      <QuantityBar share={row.totalAmount > 0 ? row.paidAmount / row.totalAmount : 1} tone="success" />
      {creditAmount > 0 && (
        <p className="charge-facts__line">
          <span>Haver gerado (crédito ao cliente)</span>
          {formatCurrencyBRL(creditAmount)}
        </p>
      )}
      {paymentCondition && paymentCondition !== AT_ONCE && (
        <p className="charge-facts__line">
          <span>Condição de pagamento</span>
          {paymentCondition}
        </p>
      )}
      {charge.notes && (
        <p className="charge-facts__line">
          <span>Observações</span>
          {charge.notes}
        </p>
      )}
    </div>
  );
}

/**
 * Returns a `dt` and `dd` pair in a div, so it has to stand inside a `dl`. `isDeciding` sets apart
 * the sum that matters for the next step, here the balance.
 */
function Sum({ label, amount, isDeciding = false }: { label: string; amount: number; isDeciding?: boolean }) {
  return (
    <div className={isDeciding ? 'is-deciding' : undefined}>
      <dt>{label}</dt>
      <dd>{formatCurrencyBRL(amount)}</dd>
    </div>
  );
}
