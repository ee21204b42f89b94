import { type ReactNode, useId } from 'react';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { joinClassNames } from '../class-names.ts';
import { Field } from './field.tsx';
import { useSteadyMessage } from './steady-message.ts';

export interface LabelledControlProps {
  label?: ReactNode;
  helper?: ReactNode;
  /** False for none yet. */
  error?: ReactNode;
  id?: string | undefined;
  /** Of the field's wrapper. */
  className?: string | undefined;
  required?: boolean | undefined;
  /** Such a control asks for nothing and gives no examples. */
  readOnly?: boolean | undefined;
}

/** What a control takes from its field. */
export interface ControlAttributes {
  id: string;
  className: string;
  'aria-required'?: true;
  'aria-invalid'?: true;
  'aria-describedby'?: string;
  readOnly?: true;
  placeholder?: string;
}

interface Props extends LabelledControlProps {
  controlClassName: string | undefined;
  children: (attributes: ControlAttributes) => ReactNode;
}

/** The one place that ties a control to its label, helper and error; without any of them it stands alone. */
export function LabelledControl(props: Props) {
  const { label, className, readOnly, controlClassName, children } = props;
  const error = useSteadyMessage(props.error);
  const helper = useSteadyMessage(props.helper);
  const required = props.required && !readOnly;
  const generatedId = useId();
  const id = props.id ?? generatedId;
  const errorId = `${id}-error`;
  const helperId = `${id}-helper`;
  // Wrapped only with its error, the control would be drawn anew under the hands of whoever corrects it.
  const isWrapped = Boolean(label || helper) || props.error !== undefined;
  const control = children({
    id,
    className: joinClassNames(
      'erp-control',
      Boolean(error) && 'is-invalid',
      controlClassName,
      !isWrapped && className,
    ),
    ...(required && { 'aria-required': true }),
    ...(error ? { 'aria-invalid': true, 'aria-describedby': errorId } : {}),
    ...(helper && !error ? { 'aria-describedby': helperId } : {}),
    ...(readOnly && { readOnly, placeholder: MISSING_VALUE }),
  });
  if (!isWrapped) return control;
  return (
    <Field {...{ label, helper, error, required, className, errorId, helperId }} htmlFor={id}>
      {control}
    </Field>
  );
}
