import { useCallback, useMemo, useState } from 'react';

export type FormErrors<Form> = { readonly [Field in keyof Form]?: string | undefined };

export interface FormDraft<Form> {
  form: Form;
  errors: FormErrors<Form>;
  /** What the user changed, so that a save need not undo what others changed meanwhile. */
  changes: Partial<Form>;
  /** Whether leaving now would lose something. */
  hasChanges: boolean;
  /** Begins anew with a copy of what is edited: no later change of the record touches what is being typed. */
  open: (form: Form) => void;
  /** Fields that change lose their error. What arrives late is laid over what was typed meanwhile. */
  update: (fields: Partial<Form> | ((form: Form) => Partial<Form>)) => void;
  setErrors: (errors: FormErrors<Form>) => void;
}

/** What the user is typing into a form. */
export function useFormDraft<Form extends object>(createEmpty: () => Form): FormDraft<Form> {
  const [draft, setDraft] = useState(() => beginDraft(createEmpty()));
  const { form, opened, errors } = draft;
  const changes = useMemo(() => findChanges(form, opened), [form, opened]);
  return {
    form,
    errors,
    changes,
    hasChanges: Object.keys(changes).length > 0,
    open: useCallback((next) => setDraft(beginDraft(next)), []),
    update: useCallback(
      (update) =>
        setDraft((current) => {
          const fields = typeof update === 'function' ? update(current.form) : update;
          return {
            ...current,
            form: { ...current.form, ...fields },
            errors: { ...current.errors, ...withoutErrors(fields) },
          };
        }),
      [],
    ),
    setErrors: useCallback((found) => setDraft((current) => ({ ...current, errors: found })), []),
  };
}

function beginDraft<Form>(form: Form): { form: Form; opened: Form; errors: FormErrors<Form> } {
  return { form, opened: form, errors: {} };
}

function findChanges<Form extends object>(form: Form, opened: Form): Partial<Form> {
  const changes: Partial<Form> = {};
  for (const field in form) {
    // A list that was changed and changed back is a new list.
    if (JSON.stringify(form[field]) !== JSON.stringify(opened[field])) changes[field] = form[field];
  }
  return changes;
}

function withoutErrors<Form extends object>(fields: Partial<Form>): FormErrors<Form> {
  const errors: { [Field in keyof Form]?: undefined } = {};
  for (const field in fields) errors[field] = undefined;
  return errors;
}
