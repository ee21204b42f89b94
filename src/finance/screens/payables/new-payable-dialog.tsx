/*
 * Collects a manually entered payable title and creates it through the use case. The form object
 * holds the values, supplies each field's props and wraps the save; the dialog only connects them.
 * The amount stays text while it is typed and is parsed during saving.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { contasPagarUseCases } from '@/container/finance.ts';
import { parsePayableAmount } from '@/finance/model/payable-settlement.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { DateField, MoneyField, showToast } from '@/ui/index.ts';

interface NewPayableDialogProps {
  /**
   * Values from an earlier, unfinished entry, passed on to the form as they come; unknown because
   * nothing here checks their shape.
   */
  typed: unknown;
  onClose: () => void;
}

/**
 * Closing is the caller's job: this component calls onClose after a successful save and hands the
 * same function to FormDialog.
 */
export function NewPayableDialog({ typed, onClose }: NewPayableDialogProps) {
  const form = useRecordForm({
    name: 'payable',
    // A function rather than a fixed object, so today's date is taken when the form is created. A
    // module constant would keep the date on which the app was loaded.
    createForm: () => ({
      supplierName: '',
      description: '',
      issuedAt: todayLocalDate(),
      dueAt: todayLocalDate(),
      amount: '',
      notes: '',
    }),
    typed,
  });

  async function create() {
    // Takes the text amount out of the rest, so that the payable below carries the parsed amount
    // and never the typed string.
    const { amount, ...payable } = form.form;
    // Parsing sits inside the callback, so it happens when form.save runs it and not before.
    const created = await form.save(
      () =>
        contasPagarUseCases.createPayableTitle.execute({
          payable: { ...payable, amount: parsePayableAmount(amount) },
        }),
      'Falha ao lançar o título a pagar.',
    );
    // On failure the dialog stays open with the entries still in the form, ready to be corrected.
    if (!created) return;
    showToast('Título a pagar lançado com sucesso.', 'success');
    onClose();
  }

  return (
    <FormDialog
      form={form}
      title="Novo título a pagar"
      description="Lançamento manual de despesa (aluguel, água, luz, serviços) sem nota fiscal."
      saveLabel="Lançar título"
      onSave={create}
      onClose={onClose}
    >
      <TextField
        {...form.field('supplierName')}
        className="c12"
        label="Fornecedor / favorecido"
        required
        placeholder="Ex.: Imobiliária Central, Companhia de Água"
      />
      <TextField
        {...form.field('description')}
        className="c12"
        label="Descrição / documento"
        required
        placeholder="Ex.: Aluguel 06/2026, Conta de luz"
      />
      <DateField {...form.field('issuedAt')} className="c4" label="Emissão" />
      <DateField {...form.field('dueAt')} className="c4" label="Vencimento" required />
      <MoneyField {...form.field('amount')} className="c4" label="Valor (R$)" required placeholder="0,00" />
      <TextField
        {...form.field('notes')}
        label="Observações"
        rows={3}
        placeholder="Centro de custo, referência interna ou observações."
      />
    </FormDialog>
  );
}
