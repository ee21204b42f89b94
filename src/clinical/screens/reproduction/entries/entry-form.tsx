import { type ReactNode, useState } from 'react';
import { type RecordForm, textsIn, useRecordForm } from '@/app/record-form.ts';
import { StepDialog } from '@/app/step-dialog.tsx';
import type { ReproductionFicha } from '@/clinical/model/reproduction.ts';
import { findUnreadableNumbers, type NumberLabels } from '@/clinical/model/typed-numbers.ts';
import { REPRODUCTION_FICHAS } from '@/clinical/widgets/live-reproduction.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { FormGrid, showToast } from '@/ui/index.ts';
import {
  NOT_SAVED,
  nameEntryLeft,
  type RecordedEntry,
  type ReproductionState,
  SAVED,
} from '../use-reproduction-state.ts';

export interface EntryProps {
  screen: ReproductionState;
  ficha: ReproductionFicha;
  corrected?: RecordedEntry | undefined;
  typed?: unknown;
}

interface EntryFormProps<Form extends { id: string }> extends EntryProps {
  /** Under which half-typed text is kept. */
  name: string;
  title: string;
  /** The title over an entry that is recorded already. */
  correction: string;
  steps: readonly [string, string];
  /** Those of the second step that can be refused. */
  secondFields: readonly (keyof Form & string)[];
  /** What people write in words, in the second step too: nobody's gives way to somebody else's unread. */
  notes: keyof Form & string;
  /** The entry as the ficha has it by now, or a new one. */
  readForm: (ficha: ReproductionFicha) => Form;
  numbers: NumberLabels<Form>;
  record: (ficha: ReproductionFicha, form: Form, touched: Partial<Form>) => ReproductionFicha;
  first: (form: RecordForm<Form>) => ReactNode;
  second: (form: RecordForm<Form>) => ReactNode;
}

/** Writes something into a mare's season, in two steps. */
export function EntryForm<Form extends { id: string }>(props: EntryFormProps<Form>) {
  const { screen, ficha, corrected, typed, name, title, correction, steps, secondFields } = props;
  const { notes, readForm, numbers, record, first, second } = props;
  const [step, setStep] = useState<'first' | 'second'>('first');
  const form = useRecordForm({
    name,
    id: nameEntryLeft(ficha, corrected),
    createForm: () => readForm(ficha),
    typed,
    shared: textsIn(REPRODUCTION_FICHAS, ficha.id, readForm, { texts: [notes] }),
  });

  async function save() {
    const saved = await form.save(
      (changes) =>
        screen.change(ficha.id, (stored) => {
          refuseErrors(findUnreadableNumbers(form.form, numbers));
          return record(stored, { ...readForm(stored), ...changes }, changes);
        }),
      NOT_SAVED,
    );
    if (!saved) return;
    showToast(SAVED, 'success');
    screen.closeEntry();
  }

  return (
    <StepDialog
      size="lg"
      title={form.form.id ? correction : title}
      description={ficha.animalNome}
      steps={[
        { value: 'first', label: steps[0] },
        { value: 'second', label: steps[1], fields: [...secondFields, notes] },
      ]}
      step={step}
      onStep={setStep}
      form={form}
      saveLabel="Salvar"
      savingLabel="Salvando..."
      onSave={save}
      onClose={screen.closeEntry}
    >
      <FormGrid>{step === 'first' ? first(form) : second(form)}</FormGrid>
    </StepDialog>
  );
}

export function findCorrected<Entry extends RecordedEntry>(
  entries: readonly Entry[],
  { corrected }: EntryProps,
): Entry | undefined {
  return entries.find(({ id }) => id === corrected?.id);
}
