/*
 * Records a payment against one payable title. The form starts from the open balance, or from
 * values typed earlier, and `settle` runs on confirmation. Saving first brings in colleagues'
 * changes, then compares the balance with the one proposed at opening, and only then executes the
 * use case. A failed save leaves the dialog open with its form; a successful one shows a toast and
 * closes it.
 */
import { useColleaguesNews } from '@/app/colleagues-news.ts';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { contasPagarUseCases } from '@/container/finance.ts';
import { namePayable } from '@/finance/model/payable-list.ts';
import { parsePayableAmount, payableOpenBalance } from '@/finance/model/payable-settlement.ts';
import {
  PAYABLE_PAYMENT_METHODS,
  type PayablePaymentMethod,
  type PayableTitle,
} from '@/finance/model/payable-title.ts';
import { useBalanceCheck } from '@/finance/widgets/balance-check.ts';
import { PAYABLES } from '@/finance/widgets/live-payables.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { formatMoneyInput } from '@/lib/money-input.ts';
import { DateField, Fact, Facts, MoneyField, showToast } from '@/ui/index.ts';

interface SettlePayableDialogProps {
  /** As it now stands. */
  title: PayableTitle;
  /**
   * Values from a form that was left behind, undefined for a fresh one; passed on unread to
   * `useRecordForm`.
   */
  typed: unknown;
  onClose: () => void;
}

export function SettlePayableDialog({ title, typed, onClose }: SettlePayableDialogProps) {
  const fetchNews = useColleaguesNews();
  const form = useRecordForm({
    name: 'payable-settlement',
    id: title.id,
    // Proposes settling in full: with R$ 300 open the amount starts at 300, and a part payment
    // means typing less.
    createForm: () => ({
      amount: formatMoneyInput(payableOpenBalance(title)),
      method: 'pix' as PayablePaymentMethod,
      receivedAt: todayLocalDate(),
      notes: '',
    }),
    typed,
  });
  // Compares with `form.opened`, not with the edited `form.form`; otherwise lowering 300 to 100
  // for a part payment would look like a changed balance.
  const checkBalance = useBalanceCheck(
    parsePayableAmount(form.opened.amount),
    'O saldo deste título acabou de mudar. Confira antes de confirmar.',
  );

  async function settle() {
    const settled = await form.save(async () => {
      // A colleague may have entered the same payment, and none can be taken back.
      await fetchNews('payable-settlement');
      // Must come after the news is fetched, or the check would run on the balance as it was
      // before. If no title is found the check is skipped and the use case has to answer for it.
      const current = await PAYABLES.getById(title.id);
      if (current) checkBalance(payableOpenBalance(current));
      return contasPagarUseCases.settlePayableTitle.execute({ titleId: title.id, form: form.form });
    }, 'Falha ao registrar a baixa.');
    // Without a result there is nothing to announce, and closing here would take the form away
    // from the person who must correct or retry it.
    if (!settled) return;
    showToast('Baixa registrada com sucesso.', 'success');
    onClose();
  }

  return (
    <FormDialog
      form={form}
      title="Registrar baixa"
      description={`${title.supplierName} • ${namePayable(title) || 'Lançamento manual'} • Parcela ${title.installmentLabel}`}
      saveLabel="Confirmar baixa"
      onSave={settle}
      onClose={onClose}
    >
      <div className="c12">
        <Facts>
          <Fact label="Valor líquido">{formatCurrencyBRL(title.netAmount)}</Fact>
          <Fact label="Pago até agora">{formatCurrencyBRL(title.paidAmount)}</Fact>
          <Fact label="Saldo em aberto">{formatCurrencyBRL(payableOpenBalance(title))}</Fact>
        </Facts>
      </div>
      <MoneyField {...form.field('amount')} label="Valor pago (R$)" placeholder="0,00" />
      <CodeSelect {...form.field('method')} label="Forma de pagamento" labels={PAYABLE_PAYMENT_METHODS} />
      <DateField {...form.field('receivedAt')} label="Data do pagamento" />
      <TextField
        {...form.field('notes')}
        label="Observações"
        rows={4}
        placeholder="Comprovante, banco, referência da baixa ou observações internas."
      />
    </FormDialog>
  );
}
