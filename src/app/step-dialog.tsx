import type { ReactNode } from 'react';
import {
  ActionBar,
  Button,
  FormErrorSummary,
  type FormErrorSummaryProps,
  Modal,
  type ModalProps,
  Segments,
} from '@/ui/index.ts';

export interface FormStep<Name extends string> {
  value: Name;
  /** "1. Identificação" */
  label: string;
  /** On the button that leads to the next one. */
  goOn?: string;
}

interface StepDialogProps<Name extends string, Field extends string>
  extends Pick<ModalProps, 'title' | 'description' | 'size'> {
  steps: readonly FormStep<Name>[];
  step: Name;
  onStep: (step: Name) => void;
  errors: FormErrorSummaryProps<Field>['errors'];
  /** Whether closing now would lose something. */
  hasChanges: boolean;
  saveLabel: string;
  savingLabel: string;
  saving: boolean;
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
  const { steps, step, onStep, errors, hasChanges, saving, onClose, children } = props;
  return (
    <Modal
      open
      title={props.title}
      description={props.description}
      size={props.size}
      onClose={() => !saving && onClose()}
      // Neither a slip of the hand nor of a key may throw away what was typed.
      closeOnOutsideClick={false}
      closeOnEscape={!hasChanges}
      toolbar={
        <div inert={saving}>
          <Segments label="Etapas do cadastro" options={steps} value={step} onChange={onStep} />
        </div>
      }
      footer={<StepActions {...props} />}
    >
      <FormErrorSummary errors={errors} />
      {children}
    </Modal>
  );
}

function StepActions<Name extends string, Field extends string>(props: StepDialogProps<Name, Field>) {
  const { steps, step, onStep, saving, saveLabel, savingLabel, saveDisabled = false } = props;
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
