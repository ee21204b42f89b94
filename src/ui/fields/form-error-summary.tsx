import { useEffect, useRef } from 'react';
import { focusFirstInvalidFieldNear, runAfterTwoFrames } from '../focus/focus.ts';
import { useSteadyMessage } from './steady-message.ts';

export interface FormErrorSummaryProps<Field extends string> {
  /** From field name to message; empty messages don't count. */
  errors: { readonly [Name in Field]?: string | null | undefined };
  title?: string | undefined;
}

export function FormErrorSummary<Field extends string>(props: FormErrorSummaryProps<Field>) {
  const { errors, title = 'Revise os campos obrigatórios' } = props;
  const summary = useRef<HTMLDivElement>(null);
  const shown = useRef<readonly string[]>([]);
  // Together with the fields' own messages: before them it would find no wrong field to lead to.
  const text = useSteadyMessage(Object.values<string | null | undefined>(errors).filter(Boolean).join('\n'));
  const messages = text === '' ? [] : text.split('\n');

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list is new at each render, its text is not
  useEffect(() => {
    const isNews = messages.some((message) => !shown.current.includes(message));
    shown.current = messages;
    // Mending one of two fields shortens the list: moving on then would send the next letters to the other.
    if (!isNews) return;
    runAfterTwoFrames(() => {
      if (!focusFirstInvalidFieldNear(summary.current, messages))
        summary.current?.focus({ preventScroll: true });
    });
  }, [text]);

  if (messages.length === 0) return <div ref={summary} className="sr" aria-live="polite" />;
  return (
    <div
      ref={summary}
      className="erp-form-errors tone-danger"
      role="alert"
      aria-live="assertive"
      aria-atomic="true"
      tabIndex={-1}
    >
      <strong>{title}</strong>
      {` Formulário contém ${messages.length} ${messages.length === 1 ? 'erro' : 'erros'}. ${messages.join(' ')}`}
    </div>
  );
}
