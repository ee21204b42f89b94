import { ConfirmDialog, DialogForm, type DialogFormProps } from '@/ui/index.ts';
import { leaveForm, useConfirmation } from './confirmation.ts';
import type { RecordForm } from './record-form.ts';

interface FormDialogProps<Field extends string>
  extends Omit<DialogFormProps<Field>, 'open' | 'errors' | 'saving'> {
  /** What was typed into it is asked about, and forgotten, when the dialog closes. */
  form: Pick<RecordForm<object>, 'hasChanges' | 'saving' | 'forget'> & Pick<DialogFormProps<Field>, 'errors'>;
}

/** A record's short form over the page; `StepDialog` is for one that is too long for one look. */
export function FormDialog<Field extends string>({ form, onClose, ...dialog }: FormDialogProps<Field>) {
  const confirmation = useConfirmation();
  return (
    <>
      <DialogForm
        {...dialog}
        open
        errors={form.errors}
        saving={form.saving}
        onClose={() => leaveForm(form, confirmation, onClose)}
      />
      <ConfirmDialog {...confirmation.dialog} />
    </>
  );
}
