/*
 * Takes a payment for a charge, with an optional discount, and previews its effect while the
 * person types. `usePaymentForm` owns the saving: it validates, fetches colleagues' changes,
 * compares the balance and registers. When the use case answers that the payment exceeds the
 * balance, the excess is stored, which opens a second dialog over the form. The choice made there
 * calls `confirm` again with an action, so the whole sequence runs a second time.
 */
import { useState } from 'react';
import { useColleaguesNews } from '@/app/colleagues-news.ts';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { financeiroUseCases } from '@/container/finance.ts';
import {
  createPaymentForm,
  type OverpaymentAction,
  parseAmountInput,
  previewPayment,
  validatePaymentForm,
} from '@/finance/model/payment-form.ts';
import type { ReceivableDetail } from '@/finance/model/receivable-detail.ts';
import { MONEY_PAYMENT_METHOD_LABELS } from '@/finance/model/receivable-labels.ts';
import { useBalanceCheck } from '@/finance/widgets/balance-check.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { type Refusal, refuseErrors } from '@/lib/refusal.ts';
import { DateField, MoneyField, StatusMark, showToast } from '@/ui/index.ts';
import { OverpaymentDecisionDialog } from './overpayment-decision-dialog.tsx';
import type { ChargeWork } from './use-charge-work.ts';

interface PaymentFormDialogProps {
  detail: ReceivableDetail;
  /** What was typed before the form was left behind. */
  typed: unknown;
  work: ChargeWork;
}

export function PaymentFormDialog({ detail, typed, work }: PaymentFormDialogProps) {
  const form = usePaymentForm({ detail, typed, work });
  const { remaining } = detail.row;
  // Computed anew on each render from the typed texts, so it follows the fields; it informs the
  // person and saves nothing.
  const preview = previewPayment(form.form, remaining);
  // Pulled out because its own error must give way to the live message about a discount larger
  // than the balance.
  const discount = form.field('discountAmount');
  // `onSave` is wrapped so that no argument reaches `confirm`, where it would be taken for an
  // overpayment action. `onDecide` passes `confirm` directly, because there the argument is the
  // action. The second dialog is tested against null, not for truth, so an excess of 0 still opens
  // it.
  return (
    <>
      <FormDialog
        form={form}
        size="sm"
        title="Registrar pagamento"
        description={`Saldo atual: ${formatCurrencyBRL(remaining)}`}
        saveLabel={form.saving ? 'Salvando…' : 'Confirmar pagamento'}
        saveDisabled={!work.canRegisterPayments}
        onSave={() => form.confirm()}
        onClose={() => work.close('payment')}
      >
        <MoneyField
          {...form.field('amount')}
          id="financeiro-payment-amount"
          className="c12 payment-amount"
          label="Valor recebido (R$)"
          autoFocus
        />
        <MoneyField
          {...discount}
          id="financeiro-payment-discount"
          className="c12"
          label="Desconto concedido (R$)"
          placeholder="0,00"
          error={
            preview.isDiscountTooLarge
              ? 'O desconto não pode ser maior que o saldo em aberto.'
              : discount.error
          }
        />
        <p className="payment-note">
          <b>Desconto concedido:</b> parte do saldo que você decide <b>não cobrar</b> — abatimento combinado,
          correção de cobrança já recebida ou arredondamento. Reduz o valor devido e{' '}
          <b>não entra como dinheiro recebido</b>.
        </p>
        <PaymentPreview {...preview} />
        <CodeSelect
          {...form.field('method')}
          id="financeiro-payment-method"
          className="c6"
          label="Forma de pagamento"
          labels={MONEY_PAYMENT_METHOD_LABELS}
        />
        <DateField
          {...form.field('receivedAt')}
          id="financeiro-payment-received-at"
          className="c6"
          label="Data do recebimento"
        />
        <TextField
          {...form.field('notes')}
          className="c12"
          label="Observações"
          placeholder="Observações sobre o recebimento"
        />
      </FormDialog>
      {form.excess !== null && (
        <OverpaymentDecisionDialog
          excess={form.excess}
          saving={form.saving}
          onDecide={form.confirm}
          onClose={form.reconsider}
        />
      )}
    </>
  );
}

/**
 * Takes the result of `previewPayment` as its props, so a field added there is available here
 * without a further type.
 */
function PaymentPreview({
  discount,
  isDiscountTooLarge,
  dueAfterDiscount,
  shortfall,
  excess,
}: ReturnType<typeof previewPayment>) {
  // The lines are independent: a discount of 10 that leaves 90 due, with a shortfall of 20, shows
  // the first two. A discount that is too large drops the first line, as the field already shows
  // the error. The container stays mounted without lines so that screen readers announce those
  // that appear.
  return (
    <div className="payment-preview" aria-live="polite">
      {discount > 0 && !isDiscountTooLarge && (
        <StatusMark tone="info" className="payment-preview__line">
          <span>Saldo após o desconto: {formatCurrencyBRL(dueAfterDiscount)}.</span>
        </StatusMark>
      )}
      {shortfall > 0 && (
        <StatusMark tone="warning" className="payment-preview__line">
          <span>
            Faltam {formatCurrencyBRL(shortfall)} para quitar. A cobrança fica como <b>parcial</b>; para
            fechá-la agora, informe este valor como desconto.
          </span>
        </StatusMark>
      )}
      {excess > 0 && (
        <StatusMark tone="warning" className="payment-preview__line">
          <span>
            O valor excede o saldo em {formatCurrencyBRL(excess)}. Ao confirmar, você poderá gerar haver ao
            cliente ou cobrar o excedente como juros.
          </span>
        </StatusMark>
      )}
    </div>
  );
}

function usePaymentForm({ detail, typed, work }: PaymentFormDialogProps) {
  const chargeId = detail.charge.id;
  const fetchNews = useColleaguesNews();
  /** What exceeds the balance, while the person decides on it. */
  const [excess, setExcess] = useState<number | null>(null);
  const form = useRecordForm({
    name: 'charge-payment',
    id: chargeId,
    // Proposes the remaining balance, so paying in full needs no typing.
    createForm: () => createPaymentForm(detail.row.remaining),
    typed,
  });
  // The reference is the amount proposed at opening, before any edits, as in the settlement of
  // payables.
  const checkBalance = useBalanceCheck(
    parseAmountInput(form.opened.amount),
    'O saldo desta cobrança acabou de mudar. Confira antes de confirmar.',
  );

  // Runs inside `form.save`, so refusals and errors raised here end up there. Called without an
  // action on the first try and with one after the person has decided.
  async function register(overpaymentAction?: OverpaymentAction): Promise<Registered | Refusal> {
    // The two money fields are typed texts and are parsed below; the remaining terms go to the use
    // case as they are.
    const { amount, discountAmount, ...terms } = form.form;
    // Comes before the network calls, so an invalid form is turned down without waiting.
    refuseErrors(validatePaymentForm(form.form, detail.visitedAt));
    // A colleague may have entered the same transfer while this was typed.
    await fetchNews('charge-payment');
    // Reads the charge again after the news, because `detail` may be older. If it is not found,
    // the balance check is skipped.
    const current = await financeiroUseCases.receivables.loadDetail(chargeId);
    if (current) checkBalance(current.row.remaining);
    const answer = await financeiroUseCases.registerChargePayment.execute({
      ...terms,
      chargeId,
      amount: parseAmountInput(amount),
      settlementDiscountAmount: parseAmountInput(discountAmount),
      overpaymentAction,
      user: work.user,
    });
    // Success and the other refusals go straight back; just the overpayment answer needs a
    // question.
    if (answer.success || answer.code !== 'OVERPAYMENT_REQUIRES_DECISION') return answer;
    // Falls back to 0, not null, so that the question appears even if the answer carries no
    // amount.
    setExcess(answer.metadata?.['overpaymentAmount'] ?? 0);
    // The question says it all; the form stays as it is.
    return { ...answer, errors: {} };
  }

  return {
    ...form,
    excess,
    // Closes the question alone; the payment form beneath keeps what was typed.
    reconsider: () => setExcess(null),
    async confirm(overpaymentAction?: OverpaymentAction) {
      const registered = await form.save(() => register(overpaymentAction), 'Erro ao registrar pagamento.');
      // Also reached when the overpayment question has just opened: that answer is still a
      // refusal, so nothing is announced and the form stays.
      if (!registered) return;
      work.afterPayment();
      showToast(describePayment(registered), 'success');
    },
  };
}

/**
 * The part of a successful answer that the closing message depends on.
 */
interface Registered {
  clientCredit: object | null;
  interestAmount: number;
  settlementDiscountAmount: number;
}

/**
 * The first match wins, so the order sets the priority: with interest of 5 and a discount of 10,
 * the message speaks of the interest and leaves the discount out.
 */
function describePayment({ clientCredit, interestAmount, settlementDiscountAmount }: Registered): string {
  if (clientCredit) return 'Pagamento registrado e haver gerado com sucesso.';
  if (interestAmount > 0) return 'Pagamento registrado e excedente cobrado como juros.';
  if (settlementDiscountAmount > 0)
    return `Pagamento registrado com desconto de ${formatCurrencyBRL(settlementDiscountAmount)}.`;
  return 'Pagamento registrado com sucesso.';
}
