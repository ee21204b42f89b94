import type { ComponentProps } from 'react';
import { LabelledControl, type LabelledControlProps } from './labelled-control.tsx';

export interface TextareaProps
  extends Omit<ComponentProps<'textarea'>, keyof LabelledControlProps>,
    LabelledControlProps {
  textareaClassName?: string | undefined;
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
    ...rest
  } = props;
  return (
    <LabelledControl
      {...{ label, helper, error, id, className, required, readOnly }}
      controlClassName={textareaClassName}
    >
      {(attributes) => <textarea {...rest} {...attributes} rows={rows} />}
    </LabelledControl>
  );
}
