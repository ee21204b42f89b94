import { useMemo, useRef, useState } from 'react';
import { refuseErrors } from '@/lib/refusal.ts';
import type { RecordParts } from '@/sync/model/record-parts.ts';
import { type FormDraft, useFormDraft } from './form-draft.ts';
import { useKeptForm } from './kept-form.ts';
import { attempt, type Done, type FailureText } from './outcomes.ts';
import type { RecordSource } from './shared-list.ts';

/** What `TextField` and the other fields are given. */
export interface BoundField<Value> {
  value: Value;
  error: string | undefined;
  readOnly: boolean;
  /** `unreadable` says why what was typed is no value. */
  onChange: (value: Value, unreadable?: string) => void;
}

/** For `layChangesOver`, where a field holds entries that count one by one. */
export interface EditedForm<Form> {
  opened: Form;
  typed: Form;
}

export interface RecordForm<Form extends object> extends FormDraft<Form> {
  saving: boolean;
  field: <Name extends keyof Form>(name: Name) => BoundField<Form[Name]>;
  /** For a text that the form opens with and nobody has written: "Ana" gives way to "Bruno" instead of preceding it. */
  proposed: <Name extends keyof Form>(name: Name) => BoundField<Form[Name]> & { isReplaced: boolean };
  /**
   * Hands over what was typed. Gives what was saved, or null: the form or a message then says why, unless an earlier
   * save was still running. `pickStored` is for an operation that may store only part of the changes: the others stay
   * typed.
   */
  save: <Result extends object>(
    operation: (changes: Partial<Form>, edited: EditedForm<Form>) => Promise<Result>,
    failed: FailureText,
    pickStored?: (changes: Partial<Form>, saved: Done<Result>) => Partial<Form>,
  ) => Promise<Done<Result> | null>;
  /** For a form that closes with its text. */
  forget: () => void;
}

/** What others may write while the form is open. */
export interface SharedTexts<Form> {
  names: readonly string[];
  /** `changes` are about to be saved. */
  read: (changes: Partial<Form>) => Promise<Form | undefined>;
}

export function textsIn<Entity extends { readonly id: string }, Form>(
  { getById }: Pick<RecordSource<Entity>, 'getById'>,
  id: string | undefined,
  toForm: (stored: Entity) => Form,
  { texts, joinedTexts = [] }: Pick<RecordParts, 'texts' | 'joinedTexts'>,
) {
  return {
    names: [...texts, ...joinedTexts],
    async read() {
      const stored = id === undefined ? undefined : await getById(id);
      return stored && toForm(stored);
    },
  };
}

interface RecordFormOptions<Form> {
  /** Under which half-typed text is kept, in case the page dies: "client". Without one, as for passwords, none is. */
  name?: string;
  /** The record that the form is open for; none for a new one. */
  id?: string | undefined;
  createForm: () => Form;
  /** The text of a form that was left behind. */
  typed?: unknown;
  /** For a record that is only read: as it is now stored. */
  viewed?: Form | undefined;
  /** Nobody's words give way to what was typed by somebody who hadn't read them. */
  shared?: SharedTexts<Form> | undefined;
  /** Fields that must not come back later, as a count of the stock. */
  unkept?: readonly (keyof Form)[] | undefined;
  /** Typing goes on while it saves and afterwards. Other forms close, and what was typed last would be lost. */
  staysOpen?: boolean;
  /** Whether something was entered beside the fields that leaving would lose too: the lines of a new visit. */
  isBegun?: boolean;
}

/** A record that somebody is typing. Nothing of it gets lost, and a save sends only what was typed. */
export function useRecordForm<Form extends object>(options: RecordFormOptions<Form>): RecordForm<Form> {
  const { name, id, createForm, typed, viewed, shared, unkept = [], staysOpen = false } = options;
  const { isBegun = false } = options;
  const draft = useFormDraft(createForm, typed);
  const { opened, errors, unreadable, changes, update, setErrors, countAsLoaded } = draft;
  const form = viewed ?? draft.form;
  const hasChanges = !viewed && (draft.hasChanges || isBegun);
  const kept = omit(changes, unkept);
  const before = omit(opened, unkept);
  const forget = useKeptForm(
    name,
    hasChanges ? { id, changes: kept, opened: before, unreadable, isBegun } : null,
  );
  const [saving, setSaving] = useState(false);
  const isSaving = useRef(false);
  const changesOf = useMemo(() => bindFields(update), [update]);
  const readOnly = viewed !== undefined || (saving && !staysOpen);

  /** The other person's words show at their field: what is saved next has been written in their knowledge. */
  async function refuseUnread() {
    const stored = await shared?.read(changes);
    if (!shared || !stored) return;
    const unread: Partial<Form> = {};
    const found: { [Field in keyof Form]?: string } = {};
    for (const field in changes) {
      const theirs = stored[field];
      if (!shared.names.includes(field) || !theirs || [opened[field], form[field]].includes(theirs)) continue;
      unread[field] = theirs;
      found[field] = unkept.includes(field)
        ? `Mudou enquanto isso. Agora: ${theirs}. Confira antes de salvar.`
        : `Outra pessoa escreveu aqui: ${theirs}`;
    }
    countAsLoaded(unread);
    refuseErrors(found);
  }

  const bind = <Name extends keyof Form>(name: Name): BoundField<Form[Name]> => ({
    value: form[name],
    error: errors[name],
    readOnly,
    onChange: changesOf(name),
  });

  return {
    ...draft,
    form,
    hasChanges,
    saving,
    forget,
    field: bind,
    proposed: (name) => ({ ...bind(name), isReplaced: form[name] === opened[name] }),
    async save(operation, failed, pickStored = (typed) => typed) {
      if (isSaving.current) return null;
      isSaving.current = true;
      setSaving(true);
      // What is refused once more for the same reason has to take the user back to that field.
      setErrors({});
      const saved = await attempt(
        async () => {
          refuseErrors(unreadable);
          await refuseUnread();
          return operation(changes, { opened, typed: form });
        },
        failed,
        setErrors,
      );
      isSaving.current = false;
      setSaving(false);
      if (saved) {
        const stored = pickStored(changes, saved);
        if (Object.keys(stored).length === Object.keys(changes).length) forget();
        if (staysOpen) countAsLoaded(stored);
      }
      return saved;
    },
  };
}

function omit<Form extends object>(changes: Partial<Form>, fields: readonly (keyof Form)[]): Partial<Form> {
  const rest = { ...changes };
  for (const field of fields) delete rest[field];
  return rest;
}

/** Each field's `onChange` stays the same function: a letter typed into one draws none of the others anew. */
function bindFields<Form extends object>(update: FormDraft<Form>['update']) {
  const known: { [Name in keyof Form]?: BoundField<Form[Name]>['onChange'] } = {};
  return <Name extends keyof Form>(name: Name): BoundField<Form[Name]>['onChange'] => {
    known[name] ??= (value, unreadable) => {
      const changed: Partial<Form> = {};
      changed[name] = value;
      const errors: { [Field in keyof Form]?: string } = {};
      errors[name] = unreadable;
      update(changed, unreadable ? errors : undefined);
    };
    return known[name];
  };
}
