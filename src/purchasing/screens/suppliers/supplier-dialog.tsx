/*
 * Edits or registers a supplier in a dialog of three steps. One record form lives in the dialog
 * itself and is passed to the fields of the current step, so what was typed survives a change of
 * step although the other fields are unmounted. Saving hands the form's changes to the use case,
 * shows the returned record on the suppliers screen and then closes. Whether there is a supplier
 * decides between the two modes throughout: titles, id, initial values and message.
 */
import { useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { StreetNumberField } from '@/app/fields/street-number-field.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { type RecordForm, textsIn, useRecordForm } from '@/app/record-form.ts';
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import { fornecedoresUseCases } from '@/container/purchasing.ts';
import { formatCep, maskPhoneInput } from '@/lib/input-masks.ts';
import { SUPPLIER_PARTS, SUPPLIER_STATUS_LABELS } from '@/purchasing/model/supplier.ts';
import { type SupplierForm, supplierToForm } from '@/purchasing/model/supplier-form.ts';
import { SUPPLIERS } from '@/purchasing/widgets/live-suppliers.ts';
import { TextChoice } from '@/sync/widgets/sync-centre/text-choice.tsx';
import { FormGrid, showToast } from '@/ui/index.ts';
import type { SuppliersScreen } from './use-suppliers.ts';

/**
 * Ties the step list, the state and the conditional fields together: a misspelt step is a type
 * error.
 */
type Step = 'fiscal' | 'address' | 'commercial';

/**
 * The names under fields are checked against SupplierForm, so renaming a form field breaks the
 * build here instead of silently losing its link to the step. The values must also match the
 * conditions in the dialog's grid, or a step would show no fields.
 */
const STEPS: readonly FormStep<Step, keyof SupplierForm>[] = [
  { value: 'fiscal', label: '1. Fiscal', fields: ['legalName', 'document'] },
  { value: 'address', label: '2. Endereço', fields: ['zipCode', 'stateCode'] },
  { value: 'commercial', label: '3. Comercial' },
];

interface SupplierDialogProps {
  /**
   * The screen holds null while the dialog is closed. Excluding it here makes the caller check
   * before rendering.
   */
  open: NonNullable<SuppliersScreen['open']>;
  screen: SuppliersScreen;
}

export function SupplierDialog({ open: { supplier, typed }, screen }: SupplierDialogProps) {
  // Plain local state: a dialog that is mounted anew starts at the first step.
  const [step, setStep] = useState<Step>('fiscal');
  // Without a supplier the id is undefined both here and in the shared texts, and the form starts
  // from what supplierToForm makes of no supplier at all. Input from a form left behind comes in
  // through typed.
  const form = useRecordForm({
    name: 'supplier',
    id: supplier?.id,
    shared: textsIn(SUPPLIERS, supplier?.id, supplierToForm, SUPPLIER_PARTS),
    createForm: () => supplierToForm(supplier),
    typed,
  });

  // Passes on the changes that the form hands over, not the whole supplier. The id is undefined
  // for a new one, which is what tells the use case to register rather than update.
  async function save(): Promise<void> {
    const saved = await form.save(
      (changes) => fornecedoresUseCases.persistSupplier.execute({ id: supplier?.id, changes }),
      'Erro ao salvar fornecedor.',
    );
    // After a failure the dialog stays open with what was typed.
    if (!saved) return;
    // The list gets the saved record before the dialog goes, so the old values don't show up
    // behind it. The show method comes from the live records that useSuppliers spreads into the
    // screen.
    screen.show(saved.record);
    showToast(supplier ? 'Fornecedor atualizado.' : 'Fornecedor cadastrado.', 'success');
    screen.close();
  }

  return (
    <StepDialog
      title={supplier ? 'Editar fornecedor' : 'Novo fornecedor'}
      steps={STEPS}
      step={step}
      onStep={setStep}
      form={form}
      saveLabel="Salvar"
      savingLabel="Salvando…"
      onSave={save}
      onClose={screen.close}
    >
      <TextChoice kind="suppliers" id={supplier?.id} />
      <FormGrid>
        {step === 'fiscal' && <FiscalFields form={form} />}
        {step === 'address' && <AddressFields form={form} />}
        {step === 'commercial' && <CommercialFields form={form} />}
      </FormGrid>
    </StepDialog>
  );
}

/**
 * The three field groups take the same form, so they read and write one state. None of them keeps
 * values of its own.
 */
interface FieldsProps {
  form: RecordForm<SupplierForm>;
}

/**
 * Mounted again whenever the user returns to this step, so the first field asks for the focus each
 * time and not just when the dialog opens.
 */
function FiscalFields({ form: { field } }: FieldsProps) {
  return (
    <>
      <TextField
        {...field('legalName')}
        className="c12"
        label="Razão social"
        required
        autoFocus
        placeholder="Razão social"
      />
      <TextField {...field('tradeName')} className="c12" label="Nome fantasia" />
      <TextField
        {...field('document')}
        className="c6"
        label="CNPJ / CPF"
        placeholder="00.000.000/0001-00"
        inputMode="numeric"
      />
      <TextField
        {...field('stateRegistration')}
        className="c6"
        label="Inscrição estadual"
        placeholder="IE"
        isReplaced
      />
    </>
  );
}

/**
 * The masks rewrite the input on its way into the form: "sp" becomes "SP". The form therefore
 * holds the upper-case code, not merely a display of it.
 */
function AddressFields({ form: { field } }: FieldsProps) {
  return (
    <>
      <TextField
        {...field('zipCode')}
        className="c4"
        label="CEP"
        placeholder="00000-000"
        inputMode="numeric"
        mask={formatCep}
      />
      <TextField
        {...field('stateCode')}
        className="c2"
        label="UF"
        placeholder="SP"
        maxLength={2}
        mask={(typed) => typed.toUpperCase()}
      />
      <TextField {...field('city')} className="c6" label="Cidade" />
      <TextField {...field('street')} className="c9" label="Logradouro" placeholder="Rua ou avenida" />
      <StreetNumberField {...field('streetNumber')} className="c3" />
      <TextField {...field('district')} className="c12" label="Bairro" />
    </>
  );
}

/**
 * The status labels are the map that the table's badges and the screen's filter use too, so a
 * status reads the same in all three places.
 */
function CommercialFields({ form: { field } }: FieldsProps) {
  return (
    <>
      <TextField
        {...field('phone')}
        className="c6"
        label="Telefone"
        type="tel"
        placeholder="(00) 00000-0000"
        mask={maskPhoneInput}
      />
      <TextField
        {...field('email')}
        className="c6"
        label="E-mail"
        type="email"
        placeholder="vendas@exemplo.com.br"
      />
      <TextField
        {...field('paymentTermDays')}
        className="c4"
        label="Prazo (dias)"
        placeholder="30"
        inputMode="numeric"
        isNumber
      />
      <CodeSelect {...field('status')} className="c8" label="Status" labels={SUPPLIER_STATUS_LABELS} />
      <TextField
        {...field('notes')}
        className="c12"
        label="Observações"
        rows={2}
        placeholder="Observações internas"
      />
    </>
  );
}
