import type { ComponentProps } from 'react';
import { LabelledControl, type LabelledControlProps } from './labelled-control.tsx';

export interface InputProps
  extends Omit<ComponentProps<'input'>, keyof LabelledControlProps>,
    LabelledControlProps {
  inputClassName?: string | undefined;
}

export function Input(props: InputProps) {
  const { label, helper, error, id, className, inputClassName, required, ...rest } = props;
  return (
    <LabelledControl {...{ label, helper, error, id, className, required }} controlClassName={inputClassName}>
      {(attributes) => <input {...rest} {...attributes} />}
    </LabelledControl>
  );
}
