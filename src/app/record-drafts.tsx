import { useEffect, useState, useSyncExternalStore } from 'react';
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import { WatchedValue } from '@/lib/watched-value.ts';
import { withBeginning } from './form-draft.ts';
import { useFormLeftBehind, useKeptForm } from './kept-form.ts';
import { type RecordForm, useRecordForm } from './record-form.ts';

/** By record, then by form. */
type Typed = Readonly<Record<string, PlainObject>>;

/**
 * What is half typed in the forms of several records, of which one shows at a time: whoever looks at another patient
 * finds the first one's note as it was.
 */
export class RecordDrafts {
  private readonly typed = new WatchedValue<Typed>({});
  private readonly onTyped: (id: string) => void;

  constructor(onTyped: (id: string) => void) {
    this.onTyped = onTyped;
  }

  readonly subscribe = this.typed.subscribe;
  readonly readAll = this.typed.read;

  read(id: string, form: string): unknown {
    return this.readAll()[id]?.[form];
  }

  /** Null once nothing would be lost. */
  keep(id: string, form: string, changes: object | null): void {
    if (!changes && !this.read(id, form)) return;
    const { [form]: _before, ...others } = this.readAll()[id] ?? {};
    const { [id]: _record, ...rest } = this.readAll();
    const kept = changes ? { ...others, [form]: changes } : others;
    this.typed.write(Object.keys(kept).length > 0 ? { ...rest, [id]: kept } : rest);
    if (changes) this.onTyped(id);
  }

  /** Gives the records that it concerns, first the one typed in last: in another one, its words would go on there. */
  restore(typed: unknown): string[] {
    const records = Object.entries(asPlainObject(typed)).map(([id, forms]) => [id, asPlainObject(forms)]);
    this.typed.write({ ...this.readAll(), ...Object.fromEntries(records) });
    return Object.keys(asPlainObject(typed)).reverse();
  }
}

interface KeptDraftsProps {
  drafts: RecordDrafts;
  /** Under which they outlast the page: "stays". */
  name: string;
  /** What was left behind is back: its forms have to begin anew. */
  onRestored: (ids: readonly string[]) => void;
}

const nowhere = async () => undefined;

/** Has the drafts survive the end of the page. A component of its own: each letter typed draws nothing else anew. */
export function KeptDrafts({ drafts, name, onRestored }: KeptDraftsProps) {
  const typed = useSyncExternalStore(drafts.subscribe, drafts.readAll);
  useKeptForm(name, { changes: typed });
  useFormLeftBehind(name, nowhere, (_record, left) => onRestored(drafts.restore(left)));
  return null;
}

interface DraftedFormOptions<Form> {
  id: string;
  /** Of the form within its record: "note". */
  name: string;
  createForm: () => Form;
  staysOpen?: boolean;
  /** For what others may change meanwhile: the text comes back as typed over what stood there then. */
  isEdit?: boolean;
}

/** A form that finds what was typed into it before another record took its place. */
export function useDraftedForm<Form extends object>(
  drafts: RecordDrafts,
  { id, name, createForm, staysOpen = false, isEdit = false }: DraftedFormOptions<Form>,
): RecordForm<Form> {
  const [typed] = useState(() => {
    const { opened, ...changes } = asPlainObject(drafts.read(id, name));
    return withBeginning(changes, opened);
  });
  const form = useRecordForm({ createForm, typed, staysOpen });
  const { changes, hasChanges } = form;
  const opened = isEdit ? form.opened : undefined;
  useEffect(
    () => drafts.keep(id, name, hasChanges ? { ...changes, ...(opened && { opened }) } : null),
    [drafts, id, name, changes, hasChanges, opened],
  );
  return form;
}
