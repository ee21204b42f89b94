/*
 * Turns each message of the toast bus into a toast in a portal on the document's body. A message
 * gets an id of its own, which ties together its entry in the state, its timer in the ref and its
 * React key. Closing by hand and closing by timer both go through `close`, so the two records of a
 * toast end together.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { ABOVE_DIALOGS } from '../dialogs/dialog-stack.ts';
import { Toast } from './toast.tsx';
import { subscribeToasts, type ToastMessage } from './toast-bus.ts';

const OTHERS_KEPT = 4;

interface DisplayedToast extends ToastMessage {
  id: string;
}

/** Shows what the toast bus carries. The shell mounts exactly one. */
export function ToastStack() {
  const [toasts, setToasts] = useState<readonly DisplayedToast[]>([]);
  const timers = useRef(new Map<string, ReturnType<typeof setTimeout>>());

  const close = useCallback((id: string) => {
    // With no timer under this id, as for a toast without a duration, this does nothing.
    clearTimeout(timers.current.get(id));
    timers.current.delete(id);
    setToasts((shown) => shown.filter((toast) => toast.id !== id));
  }, []);

  useEffect(() => {
    const pending = timers.current;
    const unsubscribe = subscribeToasts(({ detail }) => {
      const toast = { ...detail, id: createToastId() };
      // At most five show: with A to E on screen, F leaves B, C, D, E, F. The timer of A still
      // runs, and later finds no toast to remove.
      setToasts((shown) => [...shown.slice(-OTHERS_KEPT), toast]);
      if (toast.duration && toast.duration > 0) {
        pending.set(
          toast.id,
          setTimeout(() => close(toast.id), toast.duration),
        );
      }
    });
    return () => {
      unsubscribe();
      for (const timer of pending.values()) clearTimeout(timer);
      pending.clear();
    };
  }, [close]);

  if (toasts.length === 0) return null;
  // Beside the application's root, not inside it: an open dialog cuts the root off.
  return createPortal(
    <section className="erp-toasts" aria-label="Notificações" aria-live="polite" {...{ [ABOVE_DIALOGS]: '' }}>
      {toasts.map((toast) => (
        <Toast key={toast.id} toast={toast} onClose={() => close(toast.id)} />
      ))}
    </section>,
    document.body,
  );
}

function createToastId(): string {
  return `toast_${Date.now()}_${Math.random().toString(36).slice(2, 8)}`;
}
