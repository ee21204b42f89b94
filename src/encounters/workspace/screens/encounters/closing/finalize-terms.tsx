/*
 * Draws the fields for the terms of payment and the table of instalments that follows from them.
 * Each field hands its change to the finalizing through change or changeLine, and the form, bill
 * and plan it gives back decide which fields, hints and amounts are shown. When nothing is owed
 * any more, only the notes remain.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { AmountField, CountField } from '@/app/fields/typed-number-fields.tsx';
import { AT_ONCE } from '@/encounters/domain/model/agreed-terms.ts';
import { MOST_INSTALLMENTS } from '@/encounters/domain/model/installment-schedule.ts';
import { InstallmentTable } from '@/encounters/domain/widgets/installment-table.tsx';
import {
  FINALIZE_BILLING_TYPES,
  FINALIZE_PAYMENT_TYPES,
  type FinalizeForm,
  hasSeveralInstallments,
  isLeftToMethod,
  isReceivedNow,
  isStillOwed,
  owedOf,
} from '@/encounters/workspace/model/finalize-plan.ts';
import { coveredBefore } from '@/finance/model/paid-before.ts';
import { isImmediatePaymentMethod, MONEY_PAYMENT_METHOD_LABELS } from '@/finance/model/receivable-labels.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import { toCents } from '@/lib/money.ts';
import { CheckboxCard, DateField, FormGrid, Section } from '@/ui/index.ts';
import type { Finalizing } from './use-finalizing.ts';

/**
 * Shared by the checkbox and by the hint in describeMethod, which quotes it, so that the hint
 * names the box by its label.
 */
const RECEIVE_NOW = 'Registrar recebimento imediato';

/** How the client pays. */
export function FinalizeTerms({ finalizing }: { finalizing: Finalizing }) {
  const { form, change, changeLine, bill, plan } = finalizing;
  const isPlanned = form.billingType !== 'single';
  // Binds an input to one key of the form: field('notes') gives form.notes and an onChange that
  // calls change({ notes: value }). The type parameter ties the value's type to the key, so an
  // input of another type doesn't compile.
  const field = <Name extends keyof FinalizeForm>(name: Name) => ({
    value: form[name],
    onChange: (value: FinalizeForm[Name]) => change({ [name]: value }),
  });
  // Needed only to explain the first instalment. With 100 covered, a first instalment of 250 gets
  // the sentence about it and one of 100 doesn't; both sides are compared in cents, so that
  // fractions don't decide.
  const covered = coveredBefore(bill.total, bill);
  const owed = owedOf(bill);
  // Undefined while the plan has no lines, which is why it is tested before its amount is read.
  const [first] = plan.lines;
  // Built ahead of the return below, because the notes are shown in both cases: alone, or last
  // under the terms.
  const notes = (
    <FormGrid>
      <TextField
        label="Observações financeiras"
        className="c12"
        rows={3}
        placeholder="Observações opcionais para a cobrança."
        {...field('notes')}
      />
    </FormGrid>
  );
  // What was paid stays as it was received: cash by mistake, it seemed put right once a card was chosen here.
  if (owed === 0) return notes;
  // A readable date also clears unreadableDate, through the default of its parameter. In the
  // amount field the whole debt is stored as null: with 300 owed, 300 becomes null and 120 stays
  // 120. So null keeps meaning everything, even if the debt changes. NaN is passed on as it is, or
  // the plan's figure would take the place of an unreadable entry. With several instalments the
  // field is only read, since settlement is then set line by line in the table.
  return (
    <>
      <FormGrid>
        <CodeSelect
          label="Tipo de fechamento"
          className="c4 whole-on-phone"
          labels={FINALIZE_PAYMENT_TYPES}
          {...field('paymentType')}
        />
        <CodeSelect
          label="Forma de pagamento"
          className="c4"
          labels={MONEY_PAYMENT_METHOD_LABELS}
          {...field('method')}
        />
        <DateField
          label="Primeiro vencimento"
          className="c4"
          value={form.firstDueAt}
          onChange={(firstDueAt, unreadableDate = '') => change({ firstDueAt, unreadableDate })}
        />
        <CodeSelect
          label="Tipo de cobrança"
          className="c4"
          labels={FINALIZE_BILLING_TYPES}
          {...field('billingType')}
        />
        {isPlanned && (
          <>
            <CountField
              label="Quantidade de parcelas"
              className="c4"
              max={MOST_INSTALLMENTS}
              fallback={1}
              {...field('installmentsCount')}
            />
            <CountField
              label="Intervalo entre parcelas"
              className="c4"
              fallback={30}
              {...field('installmentIntervalDays')}
            />
          </>
        )}
        <TextField
          label="Condição de pagamento"
          className={isPlanned ? 'c12' : 'c8'}
          placeholder="Ex.: à vista, 28 dias, mensal"
          isReplaced={form.paymentCondition === AT_ONCE}
          {...field('paymentCondition')}
        />
        {!isReceivedNow(form) && plan.lines.length === 0 && (
          <p className="erp-desc c12">{describeMethod(form)}</p>
        )}
        {/* Unticked for cash on a first bill, it would leave the method to say that all was received. */}
        {!isLeftToMethod(form) && form.paymentType !== 'cash_sale' && (
          <CheckboxCard
            className="c6"
            checked={form.receivesNow}
            onChange={(receivesNow) => change({ receivesNow })}
          >
            {plan.lines.length > 0 && form.receivedPart === null
              ? `${RECEIVE_NOW} de todas as parcelas`
              : RECEIVE_NOW}
          </CheckboxCard>
        )}
        {isReceivedNow(form) && (
          <AmountField
            label="Valor recebido agora"
            className="c4"
            readOnly={hasSeveralInstallments(form)}
            max={owed}
            value={Number.isNaN(form.receivedPart) ? Number.NaN : plan.receivedNow}
            onChange={(amount) => change({ receivedPart: amount === owed ? null : amount })}
            helper={`Saldo em aberto: ${formatCurrencyBRL(plan.openAmount)}`}
          />
        )}
      </FormGrid>
      {plan.lines.length > 0 && (
        <Section
          title="Parcelas geradas"
          description="Ajuste vencimento, valor, baixa automática da parcela e forma de pagamento antes da revisão."
        >
          {first && covered > 0 && toCents(first.amount) > toCents(covered) && (
            <p className="erp-desc">A primeira parcela inclui {formatCurrencyBRL(covered)} já quitados.</p>
          )}
          <InstallmentTable lines={plan.lines} onChange={changeLine} />
        </Section>
      )}
      {notes}
    </>
  );
}

/** What the method by itself says about the money. */
function describeMethod(form: FinalizeForm): string {
  // The order of the cases matters: a charge that is still owed comes first, whatever its method;
  // then come the methods that aren't immediate, whatever their date. Only an immediate method is
  // decided by its due date.
  const { method, firstDueAt } = form;
  const label = MONEY_PAYMENT_METHOD_LABELS[method];
  if (isStillOwed(form)) {
    return `${label}: a cobrança continua EM ABERTO, como antes da correção. Se foi paga agora, marque “${RECEIVE_NOW}”.`;
  }
  if (!isImmediatePaymentMethod(method)) {
    return `${label}: recebimento futuro — a cobrança fica EM ABERTO no contas a receber.`;
  }
  // Only a later day leaves the charge open: due tomorrow it waits, due today it counts as
  // received on the spot.
  return firstDueAt > todayLocalDate()
    ? `${label} com vencimento futuro (${formatDateBR(firstDueAt)}): fica EM ABERTO até a data.`
    : `${label}: recebido no ato — a cobrança já nasce BAIXADA (paga).`;
}
