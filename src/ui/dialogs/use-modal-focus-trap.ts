import { type RefObject, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { onBackButton } from '@/platform/back-button.ts';
import { FOCUSABLE_SELECTOR } from '../focus/focus.ts';
import { openDialog } from './dialog-stack.ts';

const FORM_CONTROL_SELECTOR =
  'input:not([type="hidden"]):not(:disabled), select:not(:disabled), textarea:not(:disabled)';
const PRIMARY_ACTION_SELECTOR = '.erp-modal__footer .erp-button--primary:not(:disabled)';
const INPUTS_WITH_OWN_ENTER = ['checkbox', 'radio', 'button', 'submit', 'file'];

export interface ModalFocusTrapOptions {
  onClose: (() => void) | undefined;
  closeOnEscape: boolean;
}

/** Keeps focus, keys and a phone's "back" inside a dialog for as long as its component is mounted. */
export function useModalFocusTrap(box: RefObject<HTMLElement | null>, options: ModalFocusTrapOptions): void {
  // Taken before the first render is on the page: a field with `autoFocus` has the focus by the time effects run.
  const [opener] = useState(() => document.activeElement);
  const latest = useRef(options);
  useEffect(() => {
    latest.current = options;
  });

  useEffect(() => {
    const dialog = box.current;
    if (!dialog) return;
    const firstFocus = requestAnimationFrame(() => bringFocusInto(dialog));
    const close = openDialog({
      box: dialog,
      // A dialog that took the place of another was opened from a button that went with it.
      opener: opener?.isConnected ? opener : document.activeElement,
      onKeyDown: (event) => handleKey(event, dialog, latest.current),
    });
    const stopListening = onBackButton(() => {
      if (latest.current.closeOnEscape) latest.current.onClose?.();
    });
    return () => {
      cancelAnimationFrame(firstFocus);
      stopListening();
      close();
    };
  }, [box, opener]);
}

function handleKey(event: KeyboardEvent, dialog: HTMLElement, options: ModalFocusTrapOptions): void {
  if (event.key === 'Escape' && options.closeOnEscape) {
    event.preventDefault();
    options.onClose?.();
  } else if (event.key === 'Enter' && event.repeat) {
    // Held for a moment too long, it paid R$ 10, closed the receipt's question, and paid the rest of the bill.
    if (!(event.target instanceof HTMLTextAreaElement)) event.preventDefault();
  } else if (event.key === 'Enter') {
    clickPrimaryAction(event, dialog);
  } else if (event.key === 'Tab') {
    keepFocusInside(event, dialog);
  }
}

function clickPrimaryAction(event: KeyboardEvent, dialog: HTMLElement): void {
  const { target, defaultPrevented } = event;
  if (defaultPrevented || !(target instanceof HTMLInputElement)) return;
  // The Enter that opened this dialog from a field of the page still arrives here: it confirms nothing.
  if (!dialog.contains(target) || INPUTS_WITH_OWN_ENTER.includes(target.type)) return;
  const primary = dialog.querySelector<HTMLElement>(PRIMARY_ACTION_SELECTOR);
  if (!primary) return;
  event.preventDefault();
  // Whoever searched for one more horse confirmed the visit without her.
  if (target.type === 'search' && target.value !== '') return;
  flushSync(() => primary.click());
  // The field may have gone with its part of the form: an appointment's place, typed on from there, landed nowhere.
  bringFocusInto(dialog);
}

function keepFocusInside(event: KeyboardEvent, dialog: HTMLElement): void {
  const focusable = reachable(dialog, FOCUSABLE_SELECTOR);
  const first = focusable[0] ?? dialog;
  const last = focusable.at(-1) ?? dialog;
  const active = document.activeElement;
  const isLeaving = event.shiftKey ? active === first || active === dialog : active === last;
  if (!isLeaving) return;
  event.preventDefault();
  (event.shiftKey ? last : first).focus();
}

function bringFocusInto(dialog: HTMLElement): void {
  if (!dialog.contains(document.activeElement)) firstControlOf(dialog).focus();
}

function firstControlOf(dialog: HTMLElement): HTMLElement {
  return reachable(dialog, FORM_CONTROL_SELECTOR)[0] ?? reachable(dialog, FOCUSABLE_SELECTOR)[0] ?? dialog;
}

/** Hidden file inputs and the tabs that arrow keys reach match the selectors too. */
function reachable(dialog: HTMLElement, selector: string): HTMLElement[] {
  return [...dialog.querySelectorAll<HTMLElement>(selector)].filter(
    (element) => element.tabIndex >= 0 && element.checkVisibility(),
  );
}
