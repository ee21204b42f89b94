/*
 * Shows the payments of one charge as a list with date, method, notes and amount, each with a
 * button to reverse it. The order and choice of entries come from listPaymentHistory, so the
 * component only draws them. It keeps no state and changes nothing itself: a click hands the
 * payment to onReverse, and the caller asks and does the rest.
 */
import { describePaymentNotes, listPaymentHistory } from '@/finance/model/receivable-detail.ts';
import { PAYMENT_METHOD_LABELS } from '@/finance/model/receivable-labels.ts';
import { isPaymentReversal } from '@/finance/model/receivable-rules.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import { Badge, Button } from '@/ui/index.ts';

interface PaymentHistoryProps {
  payments: readonly Payment[];
  canReverse: boolean;
  /**
   * Gets the whole payment, since the caller needs its chargeId and amount besides its id.
   */
  onReverse: (payment: Payment) => void;
}

export function PaymentHistory({ payments, canReverse, onReverse }: PaymentHistoryProps) {
  // A reversal entry gets its own badge, and its button stays disabled whatever canReverse says,
  // so a reversal can't be reversed in turn.
  const history = listPaymentHistory(payments);
  return (
    <section>
      <h3>Histórico de pagamentos</h3>
      {history.length === 0 && <p className="muted">Nenhum pagamento registrado.</p>}
      <ul className="charge-lines">
        {history.map((payment) => (
          <li key={payment.id}>
            <b>{formatDateBR(payment.receivedAt)}</b>
            <span className="charge-lines__text">
              {PAYMENT_METHOD_LABELS[payment.method] ?? payment.method}
              {isPaymentReversal(payment) && (
                <Badge size="sm" tone="warning">
                  Estorno
                </Badge>
              )}
              {payment.notes && <small>{describePaymentNotes(payment)}</small>}
            </span>
            <span className="charge-lines__amount">{formatCurrencyBRL(payment.amount)}</span>
            <Button
              size="sm"
              tone="ghost"
              title="Estornar pagamento"
              disabled={!canReverse || isPaymentReversal(payment)}
              onClick={() => onReverse(payment)}
            >
              Estornar
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}
