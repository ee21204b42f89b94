/*
 * Edits the financial terms of a batch: payment, installments, settlement, discount and what
 * happens to payments kept from a reopened batch. The form lives in `closing`; a field shows its
 * value from there and sends a partial change back. Most fields do so through one helper, while
 * the date, the received amount and the checkboxes translate their values themselves. Which fields
 * can be edited depends on other terms and on the permission to give discounts.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { AmountField, CountField } from '@/app/fields/typed-number-fields.tsx';
import {
  BATCH_BILLING_TYPE_LABELS,
  BATCH_DISCOUNT_MODE_LABELS,
  BATCH_PAYMENT_TYPE_LABELS,
  type BatchCloseFinancialForm,
  canReceivePart,
  OVERPAYMENT_ACTION_LABELS,
  SETTLEMENT_MODE_LABELS,
} from '@/encounters/domain/model/batch-review.ts';
import { MOST_INSTALLMENTS } from '@/encounters/domain/model/installment-schedule.ts';
import { MONEY_PAYMENT_METHOD_LABELS } from '@/finance/model/receivable-labels.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { sumMoney } from '@/lib/money.ts';
import { CheckboxCard, DateField, FormGrid } from '@/ui/index.ts';
import type { BatchClosing } from './use-batch-closing.ts';

/** The terms of the batch. */
export function ReviewTerms({ closing }: { closing: BatchClosing }) {
  // `form` holds what was entered, `review` what follows from it. The fields need both: the
  // received amount, for example, shows the computed figure but writes to `receivedPart`.
  const { form, change, review, mayDiscount } = closing;
  // Without a plan the count and the interval are disabled, but their values are not changed from
  // here.
  const isPlanned = form.billingType === 'installment';
  // Decides the label, the upper limit and how the number is treated. Only a percentage is capped
  // here, at 100. Switching the mode sends just the new mode, so this component doesn't convert an
  // entered 10 between percent and reais.
  const isPercent = form.discountMode === 'percent';
  /** The value of a field and what to do when it changes. */
  const field = <Name extends keyof BatchCloseFinancialForm>(name: Name) => ({
    value: form[name],
    // The computed key makes `field('notes')` send `{ notes: value }`. Because the helper is
    // generic in the name, a field can't be joined to a handler for a value of another type.
    onChange: (value: BatchCloseFinancialForm[Name]) => change({ [name]: value }),
  });
  // Three fields need more than the helper. The due date sends its unreadable text along, with an
  // empty default, so a readable date clears what an earlier mistake left. The received amount may
  // go up to what is received plus what is open: with 30 received and 70 open the limit is 100. It
  // stays NaN while the entry is NaN, so the computed figure doesn't cover up an unfinished entry.
  // The receipt checkbox turns its tick into `receive_now` or `open`.
  return (
    <FormGrid>
      <CodeSelect
        label="Tipo de fechamento"
        className="c4 whole-on-phone"
        labels={BATCH_PAYMENT_TYPE_LABELS}
        {...field('paymentType')}
      />
      <CodeSelect
        label="Forma de pagamento"
        className="c3"
        labels={MONEY_PAYMENT_METHOD_LABELS}
        {...field('paymentMethod')}
      />
      <TextField
        label="Condição de pagamento"
        className="c5"
        placeholder={isPlanned ? 'Ex.: entrada + 3 parcelas' : 'Ex.: à vista, 30 dias'}
        helper="Registrado no snapshot financeiro do atendimento e na auditoria do lote."
        {...field('paymentCondition')}
      />
      <CodeSelect
        label="Tipo de cobrança"
        className="c3"
        labels={BATCH_BILLING_TYPE_LABELS}
        {...field('billingType')}
      />
      <DateField
        label="Primeiro vencimento"
        className="c3"
        value={form.firstDueAt}
        onChange={(firstDueAt, unreadableDate = '') => change({ firstDueAt, unreadableDate })}
      />
      <CountField
        label="Quantidade de parcelas"
        className="c3"
        disabled={!isPlanned}
        max={MOST_INSTALLMENTS}
        fallback={1}
        helper={
          isPlanned
            ? 'Ajuste a divisão do lote entre 1 e 24 parcelas.'
            : 'Cobrança única gera uma única parcela.'
        }
        {...field('installmentsCount')}
      />
      <CountField
        label="Intervalo entre parcelas"
        className="c3"
        disabled={!isPlanned}
        fallback={30}
        helper={
          isPlanned ? 'Intervalo em dias entre vencimentos consecutivos.' : 'Desativado para cobrança única.'
        }
        {...field('intervalDays')}
      />
      <CodeSelect
        label="Política de baixa"
        className="c3"
        labels={SETTLEMENT_MODE_LABELS}
        {...field('settlementMode')}
      />
      <AmountField
        label="Valor recebido agora"
        className="c3"
        disabled={!canReceivePart(form)}
        max={sumMoney([review.receivedNowAmount, review.openAmount])}
        value={Number.isNaN(form.receivedPart) ? Number.NaN : review.receivedNowAmount}
        onChange={(receivedPart) => change({ receivedPart })}
        helper={`Saldo em aberto após baixa: ${formatCurrencyBRL(review.openAmount)}`}
      />
      <CodeSelect
        label="Tipo de desconto"
        className="c3"
        labels={BATCH_DISCOUNT_MODE_LABELS}
        disabled={!mayDiscount}
        {...field('discountMode')}
      />
      <AmountField
        label={isPercent ? 'Desconto (%)' : 'Desconto (R$)'}
        className="c3"
        disabled={!mayDiscount}
        isAmount={!isPercent}
        max={isPercent ? 100 : undefined}
        helper={isPercent ? 'Percentual aplicado sobre o valor bruto.' : 'Valor abatido do total bruto.'}
        {...field('discountValue')}
      />
      <TextField
        label="Motivo do desconto"
        className="c12"
        disabled={!mayDiscount}
        placeholder="Obrigatório quando houver desconto"
        helper="Registrado na cobrança, lote e auditoria."
        error={review.errors.discountReason && 'Informe o motivo para manter rastreabilidade financeira.'}
        {...field('discountReason')}
      />
      <FormGrid className="c12">
        <CheckboxCard
          checked={form.collectionMode === 'receive_now'}
          onChange={(isReceived) => change({ collectionMode: isReceived ? 'receive_now' : 'open' })}
        >
          Registrar recebimento no momento do fechamento
        </CheckboxCard>
        <CheckboxCard
          checked={form.reuseReopenedPayments}
          onChange={(reuseReopenedPayments) => change({ reuseReopenedPayments })}
        >
          Reaproveitar pagamentos preservados de lote reaberto
        </CheckboxCard>
      </FormGrid>
      <CodeSelect
        label="Se pagamento preservado exceder o novo total"
        labels={OVERPAYMENT_ACTION_LABELS}
        disabled={!form.reuseReopenedPayments}
        helper={
          form.reuseReopenedPayments
            ? 'Por padrão o sistema bloqueia diferença a maior; crédito só é criado com confirmação explícita.'
            : 'Sem reaproveitamento, o que o cliente já pagou vira haver dele.'
        }
        {...field('overpaymentAction')}
      />
      <TextField
        label="Observações financeiras"
        className="c6"
        rows={3}
        placeholder="Observações opcionais para auditoria e cobrança."
        {...field('notes')}
      />
    </FormGrid>
  );
}
