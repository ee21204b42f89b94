/*
 * Lets a save pause on a yes-or-no question. The ask function keeps the message together with its
 * promise's resolver, the dialog stays open while one is kept, and answering resolves the promise
 * and closes the dialog.
 */
import { useState } from 'react';
import type { ConfirmDialogProps } from '@/ui/index.ts';

interface Asked {
  message: string;
  answer: (isAgreed: boolean) => void;
}

/** Asks in the middle of a save, which goes on with the answer. */
export function useIdentityQuestion() {
  const [asked, setAsked] = useState<Asked | null>(null);
  // With nothing asked, the optional call does nothing.
  const answer = (isAgreed: boolean) => {
    asked?.answer(isAgreed);
    setAsked(null);
  };
  const dialog: ConfirmDialogProps = {
    open: asked !== null,
    title: 'Confirmar edição de identidade',
    description: asked?.message,
    confirmLabel: 'Sim, prosseguir',
    children: 'Esta alteração reescreve o que aparece em vendas já registradas e ficará na auditoria.',
    onConfirm: () => answer(true),
    onCancel: () => answer(false),
  };
  return {
    ask: (message: string) => new Promise<boolean>((resolve) => setAsked({ message, answer: resolve })),
    dialog,
  };
}
