import { useCallback, useMemo, useState } from 'react';

export type FormErrors<Form> = { readonly [Field in keyof Form]?: string | undefined };

export interface FormDraft<Form> {
  form: Form;
  errors: FormErrors<Form>;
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
  return {
    form,
    errors,
    hasChanges: useMemo(() => JSON.stringify(form) !== opened, [form, opened]),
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

function beginDraft<Form>(form: Form): { form: Form; opened: string; errors: FormErrors<Form> } {
  return { form, opened: JSON.stringify(form), errors: {} };
}

function withoutErrors<Form extends object>(fields: Partial<Form>): FormErrors<Form> {
  const errors: { [Field in keyof Form]?: undefined } = {};
  for (const field in fields) errors[field] = undefined;
  return errors;
}
