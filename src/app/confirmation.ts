import { useState } from 'react';
import type { ConfirmDialogProps } from '@/ui/index.ts';
import type { RecordForm } from './record-form.ts';

export interface Question
  extends Pick<ConfirmDialogProps, 'title' | 'description' | 'confirmLabel' | 'cancelLabel'> {
  /** Stands on the button while the work goes on: "Excluindo…". */
  runningLabel?: string;
}

const DISCARD_TYPED: Question = {
  title: 'Descartar o que foi digitado?',
  description: 'As alterações não salvas serão perdidas.',
  confirmLabel: 'Descartar',
};

/** Does what the user agreed to. False keeps the question open, so that it can be tried again. */
type Agreed = () => unknown;

export interface Confirmation {
  /** Opens the dialog; `onConfirm` runs only when the user agrees. */
  ask: (question: Question, onConfirm: Agreed) => void;
  /** For the screen's one `ConfirmDialog`. */
  dialog: ConfirmDialogProps;
}

/** The question that a screen asks before it destroys something. It closes once the work is done. */
export function useConfirmation(): Confirmation {
  const [asked, setAsked] = useState<{ question: Question; onConfirm: Agreed } | null>(null);
  const [isRunning, setIsRunning] = useState(false);
  const { runningLabel, ...question }: Question = asked?.question ?? { title: '' };

  async function confirm() {
    setIsRunning(true);
    try {
      if ((await asked?.onConfirm()) !== false) setAsked(null);
    } finally {
      setIsRunning(false);
    }
  }

  return {
    ask: (next, onConfirm) => setAsked({ question: next, onConfirm }),
    dialog: {
      ...question,
      ...(isRunning && runningLabel && { confirmLabel: runningLabel }),
      open: asked !== null,
      confirmLoading: isRunning,
      onCancel: () => !isRunning && setAsked(null),
      onConfirm: confirm,
    },
  };
}

/** Leaves a form, once the user agreed to lose what was typed: kept any longer, it would come back. */
export function leaveForm(
  form: Pick<RecordForm<object>, 'hasChanges' | 'saving' | 'forget'>,
  { ask }: Pick<Confirmation, 'ask'>,
  goOn: () => void,
): void {
  if (form.saving) return;
  const discard = () => {
    form.forget();
    goOn();
  };
  if (form.hasChanges) ask(DISCARD_TYPED, discard);
  else discard();
}
