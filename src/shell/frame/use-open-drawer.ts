import { type RefObject, useEffect, useRef } from 'react';
import { onBackButton } from '@/platform/back-button.ts';
import { FOCUSABLE_SELECTOR } from '@/ui/index.ts';

/** While the drawer lies over the content it has the focus and closes on Escape, or a phone's "back"; then the focus goes back. */
export function useOpenDrawer(
  isOpen: boolean,
  drawer: RefObject<HTMLElement | null>,
  onClose: () => void,
): void {
  const close = useRef(onClose);
  useEffect(() => {
    close.current = onClose;
  });

  useEffect(() => {
    if (!isOpen) return;
    const opener = document.activeElement;
    drawer.current?.querySelector<HTMLElement>(FOCUSABLE_SELECTOR)?.focus();
    document.body.dataset['erpNavigationOverlay'] = 'true';
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      close.current();
    };
    document.addEventListener('keydown', closeOnEscape);
    const stopListening = onBackButton(() => close.current());
    return () => {
      stopListening();
      document.removeEventListener('keydown', closeOnEscape);
      delete document.body.dataset['erpNavigationOverlay'];
      if (opener instanceof HTMLElement) opener.focus();
    };
  }, [isOpen, drawer]);
}
