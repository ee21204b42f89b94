/*
 * Lays out fields, their error summary and two actions in a modal, and holds no state of its own.
 * The caller keeps the values, sets `saving` while it works, and closes the form by turning `open`
 * false. Closed, the fields are unmounted, and what they kept in their own state is lost.
 */
import type { ReactNode } from 'react';
import { Button } from '../buttons/button.tsx';
import { FormErrorSummary, type FormErrorSummaryProps } from '../fields/form-error-summary.tsx';
import { ActionBar, FormGrid } from '../layout/containers.tsx';
import { Modal, type ModalSize } from './modal.tsx';

export interface DialogFormProps<Field extends string> {
  open: boolean;
  /**
   * Best a string: Modal scrolls to the top when it changes, and an element built anew in each
   * render counts as changed.
   */
  title: ReactNode;
  description?: ReactNode;
  /**
   * Left out, it falls to Modal's own default, `md`.
   */
  size?: ModalSize | undefined;
  errors?: FormErrorSummaryProps<Field>['errors'] | undefined;
  errorsTitle?: string | undefined;
  saveLabel?: string | undefined;
  closeLabel?: string | undefined;
  /** Danger for what can't be taken back. */
  saveTone?: 'primary' | 'danger';
  saveDisabled?: boolean | undefined;
  saving?: boolean | undefined;
  /**
   * Its result is dropped: a promise is neither awaited nor caught here.
   */
  onSave: () => unknown;
  onClose: () => void;
  /** The fields, on the form's grid. */
  children: ReactNode;
}

/** A short form over the page. A click beside it closes nothing: it would throw away what was typed. */
export function DialogForm<Field extends string>({
  open,
  title,
  description,
  size,
  errors,
  errorsTitle,
  saveLabel = 'Salvar',
  closeLabel = 'Cancelar',
  saveTone = 'primary',
  saveDisabled = false,
  saving = false,
  onSave,
  onClose,
  children,
}: DialogFormProps<Field>) {
  return (
    <Modal
      open={open}
      title={title}
      description={description}
      size={size}
      onClose={onClose}
      closeOnOutsideClick={false}
      footer={
        <ActionBar>
          <Button tone="ghost" disabled={saving} onClick={() => onClose()}>
            {closeLabel}
          </Button>
          <Button tone={saveTone} disabled={saveDisabled} loading={saving} onClick={() => onSave()}>
            {saveLabel}
          </Button>
        </ActionBar>
      }
    >
      {errors && <FormErrorSummary errors={errors} title={errorsTitle} />}
      <FormGrid>{children}</FormGrid>
    </Modal>
  );
}
