import { useCallback, useMemo, useState } from 'react';
import { asPlainObject } from '@/lib/values.ts';

export type FormErrors<Form> = { readonly [Field in keyof Form]?: string | undefined };

export interface FormDraft<Form> {
  form: Form;
  /** What the form held before anything was typed. */
  opened: Form;
  errors: FormErrors<Form>;
  /** What stands in a field and can't be read, as the 31st of February: saved as it is, the form would lack it. */
  unreadable: FormErrors<Form>;
  /** What the user changed, so that a save need not undo what others changed meanwhile. */
  changes: Partial<Form>;
  /** Whether leaving now would lose something. */
  hasChanges: boolean;
  /**
   * Begins anew with a copy of what is edited: no later change of the record touches what is being typed. Over it
   * lies what was `typed` before the form was left behind.
   */
  open: (form: Form, typed?: unknown) => void;
  /** Fields that change lose their error, unless they turn out unreadable. What arrives late is laid over what was typed meanwhile. */
  update: (fields: Partial<Form> | ((form: Form) => Partial<Form>), unreadable?: FormErrors<Form>) => void;
  setErrors: (errors: FormErrors<Form>) => void;
  /**
   * Counts these fields as loaded, after a save or because another person changed them: they show unless something
   * else was typed, which is then a change of them.
   */
  countAsLoaded: (fields: Partial<Form>) => void;
}

/** What the user is typing into a form. */
export function useFormDraft<Form extends object>(createEmpty: () => Form, typed?: unknown): FormDraft<Form> {
  const [draft, setDraft] = useState(() => beginDraft(createEmpty(), typed));
  const { form, opened, errors, unreadable } = draft;
  const changes = useMemo(() => findChanges(form, opened), [form, opened]);
  return {
    form,
    opened,
    errors,
    unreadable,
    changes,
    hasChanges: Object.keys(changes).length > 0,
    open: useCallback((next, left) => setDraft(beginDraft(next, left)), []),
    update: useCallback(
      (update, unreadable) =>
        setDraft((current) => {
          const fields = typeof update === 'function' ? update(current.form) : update;
          return {
            ...current,
            form: { ...current.form, ...fields },
            errors: unreadable ? current.errors : { ...current.errors, ...withoutErrors(fields) },
            unreadable: { ...current.unreadable, ...withoutErrors(fields), ...unreadable },
          };
        }),
      [],
    ),
    // A field that still shows what it can't read says so again; a step back may have emptied it.
    setErrors: useCallback(
      (found) => setDraft((current) => ({ ...current, errors: found, unreadable: {} })),
      [],
    ),
    countAsLoaded: useCallback(
      (fields) =>
        setDraft((current) => {
          const loaded = { ...current.opened, ...fields };
          const typed = findChanges(current.form, current.opened);
          return { ...current, form: { ...loaded, ...typed }, opened: loaded };
        }),
      [],
    ),
  };
}

interface Draft<Form> {
  form: Form;
  opened: Form;
  errors: FormErrors<Form>;
  unreadable: FormErrors<Form>;
}

const beginnings = new WeakMap<object, { opened: unknown; unreadable: unknown }>();

/**
 * For what the form begins with, and nobody typed. What was typed some time ago changed the fields as they were then:
 * set against today's, a list in which one entry was typed would bring back the others' old values.
 */
export function withBeginning<Typed extends object>(
  typed: Typed,
  opened: unknown,
  unreadable?: unknown,
): Typed {
  beginnings.set(typed, { opened, unreadable });
  return typed;
}

function beginDraft<Form extends object>(loaded: Form, typed: unknown): Draft<Form> {
  const begun = beginnings.get(asPlainObject(typed));
  const opened = { ...loaded, ...readTypedFields(loaded, begun?.opened) };
  const form = { ...opened, ...readTypedFields(opened, typed) };
  // What couldn't be read is gone: an empty date would be saved as none, over the one that is stored.
  return { form, opened, errors: readWarnings(loaded, begun?.unreadable), unreadable: {} };
}

function readWarnings<Form extends object>(form: Form, unreadable: unknown): FormErrors<Form> {
  const kept = asPlainObject(unreadable);
  const errors: { [Field in keyof Form]?: string } = {};
  for (const field in form) {
    const warning = kept[field];
    if (typeof warning === 'string') errors[field] = warning;
  }
  return errors;
}

/** What of the typed fields the form still has: another version of the application may have kept them. */
function readTypedFields<Form extends object>(form: Form, typed: unknown): Partial<Form> {
  const kept = asPlainObject(typed);
  const fields: Partial<Form> = {};
  for (const field in form) {
    const value = kept[field];
    if (isLike(form[field], value)) fields[field] = value;
  }
  return fields;
}

function isLike<Value>(sample: Value, value: unknown): value is Value {
  return typeof value === typeof sample && Array.isArray(value) === Array.isArray(sample);
}

function findChanges<Form extends object>(form: Form, opened: Form): Partial<Form> {
  const changes: Partial<Form> = {};
  for (const field in form) {
    if (!isSame(form[field], opened[field])) changes[field] = form[field];
  }
  return changes;
}

/** A list that was changed and changed back is a new list. Most fields are the same: each letter typed asks for all. */
function isSame(one: unknown, other: unknown): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}

function withoutErrors<Form extends object>(fields: Partial<Form>): FormErrors<Form> {
  const errors: { [Field in keyof Form]?: undefined } = {};
  for (const field in fields) errors[field] = undefined;
  return errors;
}
