/*
 * Draws the app's button and keeps it disabled, with a spinner, while its work is under way. It is
 * busy when the caller sets `loading` or when `onClick` returned a promise that has not settled,
 * so a second click cannot start the same work twice.
 */
import { type ComponentProps, type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { joinClassNames } from '../class-names.ts';
import { Spinner } from '../states/spinner.tsx';

export type ButtonTone = 'primary' | 'secondary' | 'ghost' | 'danger';
export type ButtonSize = 'sm' | 'md' | 'lg';

/**
 * `onClick` is declared anew so that a handler may return a promise.
 */
export interface ButtonProps extends Omit<ComponentProps<'button'>, 'onClick'> {
  tone?: ButtonTone | undefined;
  size?: ButtonSize | undefined;
  loading?: boolean | undefined;
  icon?: ReactNode;
  fullWidth?: boolean | undefined;
  /** When it returns a pending result, the button stays busy until that settles. */
  onClick?: ((event: MouseEvent<HTMLButtonElement>) => unknown) | undefined;
}

export function Button({
  tone = 'secondary',
  size = 'md',
  type = 'button',
  loading = false,
  disabled = false,
  icon,
  fullWidth = false,
  onClick,
  className,
  children,
  ...rest
}: ButtonProps) {
  const [waiting, setWaiting] = useState(false);
  const busy = loading || waiting;
  const clicked = useRef<HTMLButtonElement>(null);

  // Busy, it is disabled and loses the focus: after a refusal the keyboard would have to start from the top.
  useEffect(() => {
    if (!busy) return;
    return () => {
      // Runs when the busy state ends. Focus on `body` means that nothing else has taken it; a
      // person who has moved on to another field is left there. Before any click the ref is null
      // and nothing happens.
      if (document.activeElement === document.body) clicked.current?.focus();
    };
  }, [busy]);

  async function click(event: MouseEvent<HTMLButtonElement>) {
    clicked.current = event.currentTarget;
    const result = onClick?.(event);
    // Only a real `Promise` counts; other results leave the button free at once.
    if (!(result instanceof Promise)) return;
    setWaiting(true);
    try {
      await result;
    } finally {
      // Frees the button after a rejection too, but the rejection itself passes on: handlers have
      // to report their own failures.
      setWaiting(false);
    }
  }

  return (
    <button
      {...rest}
      type={type}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      onClick={click}
      className={joinClassNames(
        'erp-button',
        tone !== 'secondary' && `erp-button--${tone}`,
        size !== 'md' && `erp-button--${size}`,
        fullWidth && 'erp-button--full',
        className,
      )}
    >
      {busy ? <Spinner size={14} /> : icon}
      {children}
    </button>
  );
}
