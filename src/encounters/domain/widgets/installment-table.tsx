/*
 * Shows the installments of a bill as a table in which amount, due date, automatic settlement and
 * payment method can be edited row by row. It keeps no state: each control reports its one changed
 * field together with the row's place, and the new values appear once the caller passes changed
 * `lines` back in.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { AmountField } from '@/app/fields/typed-number-fields.tsx';
import type { InstallmentLine } from '@/encounters/domain/model/installment-schedule.ts';
import { MONEY_PAYMENT_METHOD_LABELS } from '@/finance/model/receivable-labels.ts';
import { DateField } from '@/ui/index.ts';
import './installment-table.css';

interface InstallmentTableProps {
  lines: readonly InstallmentLine[];
  /**
   * `place` counts from 0 and is the index in `lines`; `change` holds just the edited field, so
   * the caller has to merge it into that line and leave the others as they are.
   */
  onChange: (place: number, change: Partial<InstallmentLine>) => void;
}

/** The installments as they will be billed; each can be edited. */
export function InstallmentTable({ lines, onChange }: InstallmentTableProps) {
  return (
    <table className="erp-table installment-lines" aria-label="Parcelas">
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
          // People count from 1: place 0 of three lines reads "1 de 3", while `onChange` still
          // gets 0. The number also goes into the controls' labels, which would otherwise be alike
          // in all rows.
          const number = place + 1;
          // The key is the position, so editing a line's values doesn't remount its row in the
          // middle of typing.
          return (
            <tr key={number}>
              <th scope="row">
                {number} de {lines.length}
              </th>
              <td data-title="Valor">
                <AmountField
                  aria-label={`Valor da parcela ${number}`}
                  value={line.amount}
                  onChange={(amount) => onChange(place, { amount })}
                />
              </td>
              <td data-title="Vencimento">
                <DateField
                  aria-label={`Vencimento da parcela ${number}`}
                  value={line.dueAt}
                  onChange={(dueAt) => onChange(place, { dueAt })}
                />
              </td>
              <td data-title="Baixa automática">
                <label>
                  <input
                    type="checkbox"
                    checked={line.autoSettle}
                    onChange={({ target }) => onChange(place, { autoSettle: target.checked })}
                  />
                  Somente esta parcela
                </label>
              </td>
              <td data-title="Pagamento">
                <CodeSelect
                  aria-label={`Tipo de pagamento da parcela ${number}`}
                  labels={MONEY_PAYMENT_METHOD_LABELS}
                  value={line.paymentMethod}
                  onChange={(paymentMethod) => onChange(place, { paymentMethod })}
                />
              </td>
            </tr>
          );
        })}
      </tbody>
    </table>
  );
}
