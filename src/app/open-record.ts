import { useState } from 'react';
import type { Refusal } from '@/lib/refusal.ts';
import type { RecordParts } from '@/sync/model/record-parts.ts';
import { focusScreenFlowAnchor, showToast } from '@/ui/index.ts';
import { useColleaguesNews } from './colleagues-news.ts';
import type { Confirmation, Question } from './confirmation.ts';
import { useFormLeftBehind } from './kept-form.ts';
import { type RecordSource, useLiveRecords } from './live-records.ts';
import { scrollContentToTop } from './navigation.ts';
import { type FailureText, showRefusal } from './outcomes.ts';
import { type EditedForm, textsIn, useRecordForm } from './record-form.ts';

/** The record is a copy from when it was opened. */
type Shown<Entity> =
  | { readonly mode: 'list' | 'create'; readonly record?: undefined }
  | { readonly mode: 'view' | 'edit'; readonly record: Entity };

interface SavedRecord<Entity> {
  success: true;
  record: Entity;
  /** False when what was entered as new was known already. */
  isNew?: boolean;
}

interface OpenRecordOptions<Entity extends { readonly id: string }, Form> {
  /** Of its rows in the list, for `anchorScope`, and of what is kept of its form: "clients". */
  name: string;
  source: RecordSource<Entity>;
  /** In which of its texts others may write while the form is open. */
  parts: RecordParts;
  confirmation: Confirmation;
  toForm: (record?: Entity) => Form;
  /** Why the user may not edit, or enter a new one; told before anything is typed, not after. */
  findRefusal: (act: 'create' | 'edit') => string | null;
  /** `edited` is the record that the form was opened for; none for a new one. */
  save: (
    edited: Entity | undefined,
    changes: Partial<Form>,
    versions: EditedForm<Form>,
  ) => Promise<SavedRecord<Entity> | Refusal>;
  /** Fields of which nothing is kept when the form of a stored record is left behind. */
  unkept?: readonly (keyof Form)[];
  texts: {
    discardNew: Question;
    created: string;
    updated: string;
    failed: FailureText;
  };
}

const CANCEL_EDIT: Question = {
  title: 'Cancelar edição?',
  description: 'As alterações não salvas serão perdidas.',
  confirmLabel: 'Cancelar edição',
};
const LEAVE_EDIT: Question = {
  ...CANCEL_EDIT,
  title: 'Voltar para a lista?',
  confirmLabel: 'Voltar sem salvar',
};

/** A record that takes the place of its worklist, and the way into and out of its form. */
export function useOpenRecord<Entity extends { readonly id: string }, Form extends object>(
  options: OpenRecordOptions<Entity, Form>,
) {
  const { name, source, parts, confirmation, toForm, findRefusal, texts } = options;
  const list = useLiveRecords(source);
  const fetchNews = useColleaguesNews();
  const [shown, setShown] = useState<Shown<Entity>>({ mode: 'list' });
  const [lastId, setLastId] = useState<string>();
  const { mode } = shown;
  const stored = list.records?.find(({ id }) => id === shown.record?.id);
  const record = stored ?? shown.record;
  const viewed = mode === 'view' ? toForm(record) : undefined;
  const id = shown.record?.id;
  const { names, read } = textsIn(source, id, toForm, parts);
  const unkept = id === undefined ? [] : (options.unkept ?? []);
  // Nor is a count laid over unread sales: bottles sold while the form was open would be back on the shelf.
  const shared = {
    names: [...names, ...unkept.map(String)],
    async read(changes: Partial<Form>) {
      // What a colleague sold a moment ago would be taken off the counted shelf once more.
      if (unkept.some((field) => field in changes)) await fetchNews('count');
      return read();
    },
  };
  const form = useRecordForm({ name, id, createForm: () => toForm(), viewed, unkept, shared });
  // Deleted, perhaps on another device. One that is being edited stays: nobody loses what they typed.
  if (viewed && !stored && list.isComplete) setShown({ mode: 'list' });

  useFormLeftBehind(name, mode === 'list' ? source.getById : undefined, (left, typed) =>
    open(left ? { mode: 'edit', record: left } : { mode: 'create' }, typed),
  );

  function show(next: Shown<Entity>, typed?: unknown) {
    form.open(toForm(next.record), typed);
    setShown(next);
  }

  function open(next: Shown<Entity>, typed?: unknown) {
    show(next, typed);
    setLastId(next.record?.id);
    scrollContentToTop();
  }

  function close() {
    show({ mode: 'list' });
    focusScreenFlowAnchor(lastId, name);
  }

  /** Asks first when something typed would be lost. */
  function leave(question: Question, goOn: () => void) {
    if (form.saving) return;
    if (form.hasChanges) confirmation.ask(question, goOn);
    else goOn();
  }

  function may(act: 'create' | 'edit'): boolean {
    const refusal = findRefusal(act);
    if (refusal) showRefusal(refusal);
    return refusal === null;
  }

  const discard = mode === 'create' ? texts.discardNew : CANCEL_EDIT;

  return {
    name,
    mode,
    record,
    lastId,
    form,
    create: () => may('create') && leave(discard, () => open({ mode: 'create' })),
    view: (next: Entity) => leave(discard, () => open({ mode: 'view', record: next })),
    edit: () => stored && may('edit') && show({ mode: 'edit', record: stored }),
    cancel: () => leave(discard, () => (record ? show({ mode: 'view', record }) : close())),
    back: () => leave(LEAVE_EDIT, close),
    close,
    async save(event?: { preventDefault: () => void }) {
      event?.preventDefault();
      const saved = await form.save(
        (changes, versions) => options.save(record, changes, versions),
        texts.failed,
      );
      if (!saved) return;
      list.show(saved.record);
      show({ mode: 'view', record: saved.record });
      setLastId(saved.record.id);
      showToast((saved.isNew ?? !record) ? texts.created : texts.updated, 'success');
    },
  };
}
