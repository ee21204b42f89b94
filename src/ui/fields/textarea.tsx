/*
 * Draws a multi-line control inside `LabelledControl`, which ties it to its label, helper and
 * error. Typing replaces the old text only where `isReplaced` asks for it.
 */
import type { ComponentProps } from 'react';
import { LabelledControl, type LabelledControlProps } from './labelled-control.tsx';
import { replacedText } from './replaced-value.ts';

export interface TextareaProps
  extends Omit<ComponentProps<'textarea'>, keyof LabelledControlProps>,
    LabelledControlProps {
  textareaClassName?: string | undefined;
  /** What is typed takes the place of what stands there. */
  isReplaced?: boolean | undefined;
}

export function Textarea(props: TextareaProps) {
  const {
    label,
    helper,
    error,
    id,
    className,
    textareaClassName,
    required,
    readOnly,
    rows = 4,
    isReplaced,
    ...rest
  } = props;
  // Later spreads win: a caller's own `onFocus` or `onClick` takes the place of the one in
  // `replacedText`, and the field's attributes override both.
  return (
    <LabelledControl
      {...{ label, helper, error, id, className, required, readOnly }}
      controlClassName={textareaClassName}
    >
      {(attributes) => <textarea {...(isReplaced && replacedText)} {...rest} {...attributes} rows={rows} />}
    </LabelledControl>
  );
}
