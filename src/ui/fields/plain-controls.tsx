/*
 * Native elements that pass their props straight through; only the button differs, defaulting to
 * `type="button"` so that it doesn't submit a surrounding form.
 */
import type { ComponentProps } from 'react';

export function PlainButton({ type = 'button', ...rest }: ComponentProps<'button'>) {
  return <button {...rest} type={type} />;
}

export function PlainInput(props: ComponentProps<'input'>) {
  return <input {...props} />;
}

export function PlainSelect(props: ComponentProps<'select'>) {
  return <select {...props} />;
}

export function PlainTextarea(props: ComponentProps<'textarea'>) {
  return <textarea {...props} />;
}
