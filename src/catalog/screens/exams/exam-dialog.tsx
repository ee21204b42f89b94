/*
 * Shows one exam, either as read-only facts or as a two-step form that serves both creating and
 * editing. The mode of the `open` value picks between them, and moves from one to the other go
 * through the screen state. A successful save hands the saved record back to the screen, which
 * then shows it as facts. The form is held above the steps, so both steps and the notes field,
 * which is shown in each, write to the same values.
 */
import { useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { type RecordForm, textsIn, useRecordForm } from '@/app/record-form.ts';
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import {
  BILLABLE_PARTS,
  EXAM_STATUS_LABELS,
  EXAM_TYPE_LABELS,
  type Exam,
} from '@/catalog/model/billables.ts';
import { type ExamForm, examToForm } from '@/catalog/model/exam-form.ts';
import { EXAMS } from '@/catalog/widgets/live-catalog.ts';
import { examCatalog } from '@/container/catalog.ts';
import { formatCurrencyBRL, formatDateTimeBR } from '@/lib/formats.ts';
import { ActionBar, Badge, Button, FormGrid, Modal, MoneyField, showToast } from '@/ui/index.ts';
import type { ExamsScreenState, OpenExam } from './use-exams-state.ts';

type Step = 'catalog' | 'pricing';

/**
 * Only the first step names form fields, and they are the two inputs marked as required in
 * `CatalogFields`. Keep this list and those `required` marks in step.
 */
const STEPS: readonly FormStep<Step>[] = [
  { value: 'catalog', label: '1. Cadastro', fields: ['name', 'type'] },
  { value: 'pricing', label: '2. Preço e controle' },
];

interface ExamDialogProps {
  open: OpenExam;
  screen: ExamsScreenState;
}

/**
 * Reading and editing are separate components, so the editor's form hooks run only for 'create'
 * and 'edit'.
 */
export function ExamDialog({ open, screen }: ExamDialogProps) {
  if (open.mode === 'view') return <ExamFacts exam={open.exam} screen={screen} />;
  return <ExamEditor open={open} screen={screen} />;
}

/**
 * Keeps no state of its own. The edit button passes the same exam to `screen.edit`, which changes
 * the mode and so replaces this view with the editor.
 */
function ExamFacts({ exam, screen }: { exam: Exam; screen: ExamsScreenState }) {
  return (
    <Modal
      open
      title="Visualizar exame"
      description="Modo leitura — dados do catálogo em consulta."
      onClose={screen.close}
      footer={
        <ActionBar>
          <Button tone="ghost" onClick={screen.close}>
            Fechar
          </Button>
          <Button onClick={() => screen.edit(exam)}>Editar</Button>
        </ActionBar>
      }
    >
      <p>
        <Badge tone="neutral">Visualização</Badge>{' '}
        <Badge tone={exam.status === 'ATIVO' ? 'success' : 'neutral'}>
          {EXAM_STATUS_LABELS[exam.status]}
        </Badge>
      </p>
      <StaticFields
        fields={[
          ['Exame', exam.name],
          ['Tipo', EXAM_TYPE_LABELS[exam.type]],
          ['Código', exam.code],
          ['Custo base', formatCurrencyBRL(exam.baseCost)],
          ['Venda', formatCurrencyBRL(exam.salePrice)],
          ['Criado em', formatDateTimeBR(exam.createdAt)],
          ['Observações', exam.notes],
        ]}
      />
    </Modal>
  );
}

function ExamEditor({ open, screen }: ExamDialogProps) {
  // In 'edit' mode `exam` is set and `code` is undefined; in 'create' mode it is the reverse. Each
  // test of `exam` below therefore means "existing or new".
  const { exam, code, typed } = open;
  const [step, setStep] = useState<Step>('catalog');
  // The name 'exam' matches the one the screen state gives to `useFormLeftBehind`, whose callback
  // supplies `typed`. Change both together.
  const form = useRecordForm({
    name: 'exam',
    id: exam?.id,
    shared: textsIn(EXAMS, exam?.id, examToForm, BILLABLE_PARTS),
    // An existing exam gives its own starting values; a new one starts from the proposed code.
    createForm: () => examToForm(exam, code),
    typed,
  });

  async function save(): Promise<void> {
    // Sends the changes along with the code on display, because the answer can carry a different
    // code, which is announced below. The id is undefined for a new exam.
    const saved = await form.save(
      (changes) => examCatalog.save({ id: exam?.id, changes, shownCode: form.form.code }),
      'Não foi possível salvar o exame. A alteração local não foi confirmada; revise a persistência local e tente novamente.',
    );
    // Without a saved record the editor stays open with what was typed, and no success message
    // appears.
    if (!saved) return;
    showToast(
      saved.isNew ? 'Exame criado com persistência local.' : 'Exame atualizado com persistência local.',
      'success',
    );
    if (saved.newCode) showToast(`Novo código: ${saved.newCode}.`, 'info');
    // Viewing the saved record also changes the dialog's key, for example from "7 edit" to "7
    // view", so the editor and its form state are dropped.
    screen.view(saved.record);
  }

  return (
    <StepDialog
      title={exam ? 'Editar exame' : 'Novo exame'}
      description={
        exam
          ? 'Revise os dados do catálogo antes de confirmar a atualização.'
          : 'Preencha os campos obrigatórios e salve.'
      }
      steps={STEPS}
      step={step}
      onStep={setStep}
      form={form}
      saveLabel="Salvar"
      savingLabel="Salvando..."
      onSave={save}
      onClose={() => {
        // Leaving an edit returns to the facts of the exam as it was when opened, without the
        // typed changes. A new exam has no facts to return to, so the dialog closes.
        if (exam) screen.view(exam);
        else screen.close();
      }}
    >
      <FormGrid>
        {step === 'catalog' ? <CatalogFields form={form} /> : <PricingFields form={form} exam={exam} />}
        <TextField
          {...form.field('notes')}
          className="c12"
          label="Observações"
          rows={3}
          placeholder="Observações internas (opcional)"
        />
      </FormGrid>
    </StepDialog>
  );
}

/**
 * The empty entry put before the type labels lets a new exam start with no type chosen. The code
 * is read-only here, and its helper text depends on whether the form already holds one.
 */
function CatalogFields({ form: { form, field } }: { form: RecordForm<ExamForm> }) {
  return (
    <>
      <TextField
        {...field('name')}
        className="c12"
        label="Exame"
        required
        autoFocus
        placeholder="Ex.: Hemograma completo"
      />
      <CodeSelect
        {...field('type')}
        className="c4"
        label="Tipo"
        required
        labels={{ '': 'Selecione o tipo', ...EXAM_TYPE_LABELS }}
      />
      <TextField
        {...field('code')}
        readOnly
        className="c4"
        label="Código"
        helper={
          form.code
            ? 'Código controlado automaticamente pelo sistema.'
            : 'Será gerado automaticamente ao salvar este exame.'
        }
      />
      <CodeSelect {...field('status')} className="c4" label="Status" labels={EXAM_STATUS_LABELS} />
    </>
  );
}

/**
 * Needs the exam beside the form because the creation time is not a form field: it is shown from
 * the record, or as a placeholder text before the first save.
 */
function PricingFields({ form: { field }, exam }: { form: RecordForm<ExamForm>; exam: Exam | undefined }) {
  return (
    <>
      <MoneyField {...field('baseCost')} className="c4" label="Custo base" placeholder="0,00" />
      <MoneyField {...field('salePrice')} className="c4" label="Venda" placeholder="0,00" />
      <TextField
        value={exam ? formatDateTimeBR(exam.createdAt) : '(gerado ao salvar)'}
        onChange={() => {}}
        readOnly
        className="c4"
        label="Criado em"
      />
    </>
  );
}
