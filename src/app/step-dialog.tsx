import { Fragment, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import {
  ActionBar,
  Button,
  ConfirmDialog,
  FormErrorSummary,
  type FormErrorSummaryProps,
  LeftDates,
  Modal,
  type ModalProps,
  Segments,
  type UnreadableDates,
} from '@/ui/index.ts';
import { leaveForm, useConfirmation } from './confirmation.ts';
import type { RecordForm } from './record-form.ts';

export interface FormStep<Name extends string, Field extends string = string> {
  value: Name;
  /** "1. Identificação" */
  label: string;
  /** On the button that leads to the next one. */
  goOn?: string;
  /** Those that a save can refuse: it then leads back to them, and for all others to the first step that names none. */
  fields?: readonly Field[];
}

interface StepDialogProps<Name extends string, Field extends string>
  extends Pick<ModalProps, 'title' | 'description' | 'size'> {
  steps: readonly FormStep<Name, Field>[];
  step: Name;
  onStep: (step: Name) => void;
  /** What was typed into it is asked about, and forgotten, when the dialog closes. */
  form: Pick<RecordForm<object>, 'hasChanges' | 'saving' | 'forget'> & {
    errors: FormErrorSummaryProps<Field>['errors'];
  };
  saveLabel: string;
  savingLabel: string;
  saveDisabled?: boolean;
  /** The last step only shows what will be saved: Enter then saves it. */
  endsWithReview?: boolean;
  onSave: () => unknown;
  onClose: () => void;
  /** The fields of the step. */
  children: ReactNode;
}

/** A form over the page, too long for one look. Its steps can be taken in any order; the last one saves. */
export function StepDialog<Name extends string, Field extends string>(props: StepDialogProps<Name, Field>) {
  const { steps, step, form, children } = props;
  const { errors, saving } = form;
  const wrong = steps.find(({ fields }) => fields?.some((field) => errors[field]));
  // Not on from the mistakes that are shown; the second of two quick clicks on "save" would do that. What is wrong may
  // well stand before them: an ovulation is refused for its cover, whose date is of another year.
  const placeOf = (name: Name) => steps.findIndex(({ value }) => value === name);
  const onStep = (next: Name) =>
    (wrong?.value === step && placeOf(next) > placeOf(step)) || props.onStep(next);

  const [leftDates] = useState<UnreadableDates>(() => new Map());
  const confirmation = useConfirmation();
  const close = () => leaveForm(form, confirmation, props.onClose);

  const leadToMistake = useEffectEvent(() => {
    const isElsewhere = steps.some(({ fields }) => fields) && Object.values(errors).some(Boolean);
    const place = wrong ?? (isElsewhere && steps.find(({ fields }) => !fields));
    if (place) props.onStep(place.value);
  });
  useEffect(() => {
    if (!saving) leadToMistake();
  }, [saving]);

  return (
    <Modal
      open
      title={props.title}
      description={props.description}
      size={props.size}
      part={step}
      onClose={close}
      closeOnOutsideClick={false}
      toolbar={
        <div inert={saving}>
          <Segments label="Etapas do cadastro" options={steps} value={step} onChange={onStep} />
        </div>
      }
      footer={<StepActions {...props} onStep={onStep} onClose={close} />}
    >
      <FormErrorSummary errors={errors} />
      <LeftDates value={leftDates}>
        {/* Else a field may go on as one of the next step: after Enter, "Ana" was typed behind the name that stood there. */}
        <Fragment key={step}>{children}</Fragment>
      </LeftDates>
      <ConfirmDialog {...confirmation.dialog} />
    </Modal>
  );
}

function StepActions<Name extends string, Field extends string>(props: StepDialogProps<Name, Field>) {
  const { steps, step, onStep, saveLabel, savingLabel, saveDisabled = false } = props;
  const { saving } = props.form;
  const place = steps.findIndex(({ value }) => value === step);
  const previous = steps[place - 1];
  const next = steps[place + 1];
  return (
    <ActionBar>
      <Button tone="ghost" disabled={saving} onClick={props.onClose}>
        Cancelar
      </Button>
      {previous && (
        <Button disabled={saving} onClick={() => onStep(previous.value)}>
          Voltar
        </Button>
      )}
      {next ? (
        <Button tone="primary" disabled={saving} onClick={() => onStep(next.value)}>
          {steps[place]?.goOn ?? 'Continuar'}
        </Button>
      ) : (
        // Another button, so that the second of two quick clicks doesn't save.
        <Button
          key="save"
          tone="primary"
          autoFocus={props.endsWithReview}
          loading={saving}
          disabled={saveDisabled}
          onClick={props.onSave}
        >
          {saving ? savingLabel : saveLabel}
        </Button>
      )}
    </ActionBar>
  );
}
