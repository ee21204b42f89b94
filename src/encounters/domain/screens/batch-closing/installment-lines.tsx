import { CodeSelect } from '@/app/fields/code-select.tsx';
import { PAYMENT_METHOD_LABELS } from '@/finance/model/receivable-labels.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Badge, DateField, Section } from '@/ui/index.ts';
import { AmountField } from './typed-number-field.tsx';
import type { BatchClosing } from './use-batch-closing.ts';

/** The installments as they will be billed; each can be edited. */
export function InstallmentLines({ closing }: { closing: BatchClosing }) {
  const { review, lines, changeLine } = closing;
  return (
    <Section
      title="Check final das parcelas"
      description="Revise os vencimentos e valores antes de abrir a confirmação bloqueante."
      actions={
        review.difference > 0 ? (
          <Badge tone="danger">
            Soma das parcelas: {formatCurrencyBRL(review.plannedAmount)} · Diferença:{' '}
            {formatCurrencyBRL(review.difference)}
          </Badge>
        ) : (
          <Badge tone="success">Parcelas fecham o valor líquido: {formatCurrencyBRL(review.netAmount)}</Badge>
        )
      }
    >
      <table className="erp-table batch-installments">
        <thead>
          <tr>
            <th scope="col">Parcela</th>
            <th scope="col" className="right">
              Valor
            </th>
            <th scope="col">Vencimento</th>
            <th scope="col">Baixa automática</th>
            <th scope="col">Pagamento</th>
          </tr>
        </thead>
        <tbody>
          {lines.map((line, place) => {
            const number = place + 1;
            return (
              <tr key={number}>
                <th scope="row">
                  {number} de {lines.length}
                </th>
                <td data-title="Valor">
                  <AmountField
                    aria-label={`Valor da parcela ${number}`}
                    value={line.amount}
                    onChange={(amount) => changeLine(place, { amount })}
                  />
                </td>
                <td data-title="Vencimento">
                  <DateField
                    aria-label={`Vencimento da parcela ${number}`}
                    value={line.dueAt}
                    onChange={(dueAt) => changeLine(place, { dueAt })}
                  />
                </td>
                <td data-title="Baixa automática">
                  <label>
                    <input
                      type="checkbox"
                      checked={line.autoSettle}
                      onChange={({ target }) => changeLine(place, { autoSettle: target.checked })}
                    />
                    Somente esta parcela
                  </label>
                </td>
                <td data-title="Pagamento">
                  <CodeSelect
                    aria-label={`Tipo de pagamento da parcela ${number}`}
                    labels={PAYMENT_METHOD_LABELS}
                    value={line.paymentMethod}
                    onChange={(paymentMethod) => changeLine(place, { paymentMethod })}
                  />
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </Section>
  );
}
