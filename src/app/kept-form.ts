import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { textOr } from '@/lib/stored-values.ts';
import { asPlainObject, storedFields } from '@/lib/values.ts';
import {
  KEPT_FORM_PREFIX,
  readPersistentString,
  removePersistentString,
  writePersistentString,
} from '@/platform/string-store.ts';
import { useAppField } from './app-state.tsx';

/*
 * A phone ends the browser while its owner holds a horse; the thumb slips to "back". What was typed into a form
 * stays on the device until it is saved or discarded, and comes back when the same person opens the screen again.
 */

export const UNSAVED_FORM_MESSAGE = 'Continue de onde parou: este cadastro ainda não foi salvo.';

export interface KeptForm {
  /** The record that is edited; empty for a new one. */
  id: string;
  changes: unknown;
  /** Pictures are too large to keep: whoever comes back is told to choose it again. */
  hadPhoto?: boolean;
}

/** Keeps what is typed; null once nothing would be lost. The answer forgets it, for a form that closes with its text. */
export function useKeptForm(name: string, typed: KeptForm | null): () => void {
  const key = useFormKey(name);
  const wasTyping = useRef(false);
  const isTyping = typed !== null;
  const text = typed && JSON.stringify(typed);

  useEffect(() => {
    if (text !== null) writePersistentString(key, text);
    else if (wasTyping.current) removePersistentString(key);
    wasTyping.current = text !== null;
  }, [key, text]);

  useEffect(() => {
    if (!isTyping) return;
    const typing = new AbortController();
    const { signal } = typing;
    const untilLeft = () => new Promise<void>((leave) => signal.addEventListener('abort', () => leave()));
    // Refused when this form is left while another tab's is still open.
    navigator.locks?.request(key, { signal }, untilLeft).catch(() => {});
    return () => typing.abort();
  }, [key, isTyping]);

  return () => removePersistentString(key);
}

/** Hands over the form that was left behind, once its records are there. One that another tab has open is not. */
export function useFormLeftBehind(name: string, isReady: boolean, open: (kept: KeptForm) => void): void {
  const key = useFormKey(name);
  const openAsLeft = useEffectEvent(open);

  useEffect(() => {
    const text = isReady && readPersistentString(key);
    if (!text) return;
    let hasLeft = false;
    const handOver = (lock: Lock | null) => {
      if (!lock || hasLeft) return;
      // Kept again with the next change; otherwise a form that was meanwhile saved elsewhere would open for ever.
      removePersistentString(key);
      const { id, changes, hadPhoto } = storedFields<KeptForm>(JSON.parse(text));
      openAsLeft({ id: textOr(id), changes, hadPhoto: hadPhoto === true });
    };
    navigator.locks?.request(key, { ifAvailable: true }, handOver).catch(() => {});
    return () => {
      hasLeft = true;
    };
  }, [key, isReady]);
}

/** What of the kept fields the form still has: another version of the application may have kept them. */
export function readKeptFields<Form extends object>(form: Form, kept: unknown): Partial<Form> {
  const typed = asPlainObject(kept);
  const fields: Partial<Form> = {};
  for (const field in form) {
    const value = typed[field];
    if (isLike(form[field], value)) fields[field] = value;
  }
  return fields;
}

function isLike<Value>(sample: Value, value: unknown): value is Value {
  return typeof value === typeof sample && Array.isArray(value) === Array.isArray(sample);
}

/** Whoever signs in next on this device finds no form of somebody else's. */
function useFormKey(name: string): string {
  const userId = useAppField('currentUserId');
  const [key] = useState(`${KEPT_FORM_PREFIX}${name}:${userId}`);
  return key;
}
