import { useEffect, useEffectEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { randomId } from '@/lib/ids.ts';
import { asPlainObject, isNonBlankText, pickFields, storedFields } from '@/lib/values.ts';
import { forgetForm, keepForm, keptFormPrefix, listKeptForms } from '@/platform/kept-forms.ts';
import { readPersistentString } from '@/platform/string-store.ts';
import { showToast } from '@/ui/index.ts';
import { useAppField } from './app-state.tsx';
import { withBeginning } from './form-draft.ts';

/*
 * A phone ends the browser while its owner holds a horse; the thumb slips to "back". What was typed into a form
 * stays on the device until it is saved or discarded, and comes back when the same person opens the screen again.
 */

const RESTORED_FORM_MESSAGE = 'Continue de onde parou: o que você tinha digitado está aqui.';

interface KeptForm {
  /** The record that is edited; none for a new one. */
  id?: string | undefined;
  changes: object;
  /** What the form held before anything was typed. */
  opened?: object;
  /** Why fields come back without what was typed into them: nobody may take them for emptied on purpose. */
  unreadable?: object | undefined;
  /** There is something to come back to, although no field was changed. */
  isBegun?: boolean;
  /** Pictures are too large to keep: whoever comes back is told to choose it again. */
  hadPhoto?: boolean;
}

/**
 * Keeps what is typed; null once nothing would be lost, and always for a form without a name. The answer forgets what
 * is typed at this moment: for a save, during which the screen may have been left, and for a form that closes with its
 * text.
 */
export function useKeptForm(name: string | undefined, typed: KeptForm | null): () => void {
  const prefix = useKeyPrefix(name ?? '');
  // Its own: such a form may be open in another window too, with other text.
  const [key] = useState(() => prefix + randomId());
  const isKept = typed && (typed.isBegun || Object.keys(typed.changes).length > 0);
  const text = name && isKept ? describeTyped(typed) : null;
  const isTyping = text !== null;

  useEffect(() => {
    if (text === null) forgetForm(key);
    else keepForm(key, text);
  }, [key, text]);

  useEffect(() => {
    if (!isTyping) return;
    let leave = () => {};
    const untilLeft = new Promise<void>((resolve) => {
      leave = resolve;
    });
    // Tells every window that this form is not left behind. The browser lets go of the lock when it ends the page.
    navigator.locks?.request(key, () => untilLeft).catch(() => {});
    return leave;
  }, [key, isTyping]);

  return () => {
    // What was typed since, while it saved, is still to be kept.
    if (readPersistentString(key) === text) forgetForm(key);
  };
}

function describeTyped({ id, changes, opened, unreadable }: KeptForm): string {
  const hadPhoto = Object.values(changes).some((value) => value instanceof File);
  return JSON.stringify({
    id,
    changes,
    ...(opened && { opened }),
    unreadable,
    hadPhoto,
  } satisfies KeptForm);
}

/**
 * Opens a form that was left behind, with the record that it edits and what was typed, for `useFormDraft`. Give no
 * `getById` while something else is open; it gives null for a record that is gone and can be begun anew. `open` answers
 * false if it refused, and has then said why.
 */
export function useFormLeftBehind<Entity>(
  name: string,
  getById: ((id: string) => Promise<Entity | null | undefined>) | undefined,
  open: (edited: Entity | undefined, typed: unknown) => unknown,
): void {
  const prefix = useKeyPrefix(name);
  const isReady = getById !== undefined;

  const find = useEffectEvent(async (locks: readonly LockInfo[]) => {
    const keys = await listKeptForms(prefix);
    const key = keys.find((each) => !locks.some((lock) => lock.name === each));
    const text = key && readPersistentString(key);
    if (!text) return null;
    const { id, changes, opened, unreadable, hadPhoto } = storedFields<KeptForm>(JSON.parse(text));
    return {
      key,
      id,
      changes,
      opened,
      unreadable,
      hadPhoto,
      edited: isNonBlankText(id) ? await getById?.(id) : undefined,
    };
  });

  const openFound = useEffectEvent(async (found: NonNullable<Awaited<ReturnType<typeof find>>>) => {
    const { key, id, changes, opened, unreadable, hadPhoto, edited } = found;
    // For good: a window that looks next may not yet see that the text is gone, and would open the form too.
    navigator.locks.request(key, () => new Promise(() => {})).catch(() => {});
    // Kept again with the next change; otherwise a form that was meanwhile saved elsewhere would open for ever.
    forgetForm(key);
    if (id && edited === undefined) return;
    const typed = asPlainObject(changes);
    // A new record is still of the day and the patient that it was begun with, though nobody typed them.
    const begun = edited ? pickFields(asPlainObject(opened), Object.keys(typed)) : opened;
    // At once: another form that was left behind on this screen would take its place, and its text with it.
    const isOpen = await flushSync(() => open(edited ?? undefined, withBeginning(typed, begun, unreadable)));
    if (isOpen === false) return;
    showToast(
      hadPhoto ? `${RESTORED_FORM_MESSAGE} Escolha a foto de novo.` : RESTORED_FORM_MESSAGE,
      'warning',
      8000,
    );
  });

  useEffect(() => {
    if (!isReady) return;
    let hasLeft = false;
    const look = async () => {
      const { held = [] } = await navigator.locks.query();
      const found = await find(held);
      if (found && !hasLeft) await openFound(found);
    };
    listKeptForms(prefix)
      .then(async (keys) => {
        // One window after the other: two can begin together.
        if (keys.length > 0 && !hasLeft) await navigator.locks?.request(prefix, look);
      })
      .catch(() => {});
    return () => {
      hasLeft = true;
    };
  }, [prefix, isReady]);
}

/** Whoever signs in next on this device finds no form of somebody else's. */
function useKeyPrefix(name: string): string {
  const userId = useAppField('currentUserId');
  const [prefix] = useState(() => keptFormPrefix(name, userId));
  return prefix;
}
