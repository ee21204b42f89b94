/*
 * Asks a question over the page and leaves the answer to its caller. Cancelling and confirming
 * merely call back: the dialog stays until `open` turns false, so a failed action can show its
 * error under the content and be tried again. As an `alertdialog`, it ignores clicks beside it.
 */
import type { ReactNode } from 'react';
import { Button, type ButtonTone } from '../buttons/button.tsx';
import { ActionBar } from '../layout/containers.tsx';
import { ErrorState } from '../states/messages.tsx';
import { Modal } from './modal.tsx';

export interface ConfirmDialogProps {
  open: boolean;
  title: ReactNode;
  description?: ReactNode;
  confirmLabel?: string | undefined;
  cancelLabel?: string | undefined;
  tone?: ButtonTone | undefined;
  /**
   * Falsy shows nothing; it doesn't lock the confirm button, so trying again stays possible.
   */
  errorMessage?: ReactNode;
  confirmDisabled?: boolean | undefined;
  cancelDisabled?: boolean | undefined;
  /**
   * Locks the cancel button too, whatever `cancelDisabled` says.
   */
  confirmLoading?: boolean | undefined;
  onConfirm: () => unknown;
  /**
   * Escape and a phone's "back" end here as well, through Modal's `onClose`.
   */
  onCancel: () => void;
  children?: ReactNode;
}

export function ConfirmDialog({
  open,
  title,
  description,
  confirmLabel = 'Confirmar',
  cancelLabel = 'Cancelar',
  tone = 'danger',
  errorMessage,
  confirmDisabled = false,
  cancelDisabled = false,
  confirmLoading = false,
  onConfirm,
  onCancel,
  children,
}: ConfirmDialogProps) {
  return (
    <Modal
      open={open}
      title={title}
      description={description}
      onClose={onCancel}
      size="sm"
      role="alertdialog"
      showCloseButton={false}
      footer={
        <ActionBar>
          <Button tone="ghost" disabled={cancelDisabled || confirmLoading} onClick={() => onCancel()}>
            {cancelLabel}
          </Button>
          <Button tone={tone} disabled={confirmDisabled} loading={confirmLoading} onClick={() => onConfirm()}>
            {confirmLabel}
          </Button>
        </ActionBar>
      }
    >
      {children}
      {errorMessage && <ErrorState title="Não foi possível concluir a ação" description={errorMessage} />}
    </Modal>
  );
}
