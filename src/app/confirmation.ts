import { useState } from 'react';
import type { ConfirmDialogProps } from '@/ui/index.ts';

export type Question = Pick<ConfirmDialogProps, 'title' | 'description' | 'confirmLabel'>;

export interface Confirmation {
  /** Opens the dialog; `onConfirm` runs only when the user agrees. */
  ask: (question: Question, onConfirm: () => unknown) => void;
  /** For the screen's one `ConfirmDialog`. */
  dialog: ConfirmDialogProps;
}

/** The question that a screen asks before it destroys something. It closes once the work is done. */
export function useConfirmation(): Confirmation {
  const [asked, setAsked] = useState<{ question: Question; onConfirm: () => unknown } | null>(null);
  const close = () => setAsked(null);
  return {
    ask: (question, onConfirm) => setAsked({ question, onConfirm }),
    dialog: {
      title: '',
      ...asked?.question,
      open: asked !== null,
      onCancel: close,
      onConfirm: async () => {
        await asked?.onConfirm();
        close();
      },
    },
  };
}
