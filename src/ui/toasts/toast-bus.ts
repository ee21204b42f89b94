import type { AlertTone } from '../tones.tsx';

export const TOAST_EVENT = 'erp:toast';

export interface ToastMessage {
  message: string;
  tone: AlertTone;
  /** Milliseconds; without a positive one the toast stays until the user closes it. */
  duration?: number | undefined;
  onUndo?: (() => unknown) | undefined;
  undoLabel?: string | undefined;
}

export type ToastEvent = CustomEvent<ToastMessage>;

declare global {
  interface WindowEventMap {
    'erp:toast': ToastEvent;
  }
}

/** Any code can call this; a toast that no stack hears is lost. */
export function emitToast(toast: ToastMessage): void {
  if (typeof window === 'undefined') return;
  window.dispatchEvent(new CustomEvent(TOAST_EVENT, { detail: toast }));
}

/** Gives the function that ends the subscription. */
export function subscribeToasts(listener: (event: ToastEvent) => void): () => void {
  if (typeof window === 'undefined') return () => {};
  window.addEventListener(TOAST_EVENT, listener);
  return () => window.removeEventListener(TOAST_EVENT, listener);
}

export function showToast(message: string, tone: AlertTone = 'info', duration = 3200): void {
  emitToast({ message, tone, duration });
}

export function showUndoToast(
  message: string,
  onUndo: () => unknown,
  options: { undoLabel?: string | undefined } = {},
): void {
  emitToast({ message, tone: 'success', duration: 5000, onUndo, undoLabel: options.undoLabel });
}
