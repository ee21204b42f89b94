import { useState } from 'react';
import { type FormDraft, useFormDraft } from './form-draft.ts';
import { useKeptForm } from './kept-form.ts';
import { attempt, type FailureText, type Refusal } from './outcomes.ts';

/** What `TextField` and the other fields are given. */
export interface BoundField<Value> {
  value: Value;
  error: string | undefined;
  readOnly: boolean;
  onChange: (value: Value) => void;
}

/** For `layChangesOver`, where a field holds entries that count one by one. */
export interface EditedForm<Form> {
  opened: Form;
  typed: Form;
}

export interface RecordForm<Form extends object> extends FormDraft<Form> {
  saving: boolean;
  field: <Name extends keyof Form>(name: Name) => BoundField<Form[Name]>;
  /** Gives what was saved; null when it was refused, which the form or a message then says. */
  save: <Saved extends object>(
    operation: (changes: Partial<Form>, edited: EditedForm<Form>) => Promise<Saved | Refusal>,
    failed: FailureText,
  ) => Promise<Saved | null>;
  /** For a form that closes with its text. */
  forget: () => void;
}

interface RecordFormOptions<Form> {
  /** Under which half-typed text is kept: "client". */
  name: string;
  /** The record that the form is open for; none for a new one. */
  id: string | undefined;
  createForm: () => Form;
  typed?: unknown;
  /** For a record that is only read: as it is now stored. */
  viewed?: Form | undefined;
  /** Fields that must not come back later, as a count of the stock. */
  unkept?: readonly (keyof Form)[] | undefined;
  photo?: 'kept' | 'removed' | File;
}

/** A record that somebody is typing. Nothing of it gets lost, and a save sends only what was typed. */
export function useRecordForm<Form extends object>(options: RecordFormOptions<Form>): RecordForm<Form> {
  const { name, id, createForm, typed, viewed, photo = 'kept', unkept = [] } = options;
  const draft = useFormDraft(createForm, typed);
  const form = viewed ?? draft.form;
  const [saving, setSaving] = useState(false);
  const hasChanges = !viewed && (draft.hasChanges || photo !== 'kept');
  const kept = Object.entries(draft.changes).filter(([field]) => !unkept.some((each) => each === field));
  const isWorthKeeping = hasChanges && (kept.length > 0 || photo !== 'kept');
  const forget = useKeptForm(
    name,
    isWorthKeeping ? { id, changes: Object.fromEntries(kept), hadPhoto: photo instanceof File } : null,
  );
  return {
    ...draft,
    form,
    hasChanges,
    saving,
    forget,
    field: (field) => ({
      value: form[field],
      error: draft.errors[field],
      readOnly: viewed !== undefined || saving,
      onChange: (value) => draft.update({ [field]: value } as unknown as Partial<Form>),
    }),
    async save(operation, failed) {
      setSaving(true);
      const saved = await attempt(
        () => operation(draft.changes, { opened: draft.opened, typed: draft.form }),
        failed,
        draft.setErrors,
      );
      setSaving(false);
      if (saved) forget();
      return saved;
    },
  };
}
