import type { ComponentProps, WheelEvent } from 'react';
import { isOneOf } from '@/lib/values.ts';
import { LabelledControl, type LabelledControlProps } from './labelled-control.tsx';
import { replacedNumber } from './replaced-value.ts';

export interface InputProps
  extends Omit<ComponentProps<'input'>, keyof LabelledControlProps>,
    LabelledControlProps {
  inputClassName?: string | undefined;
  /** What is typed replaces it. */
  isNumber?: boolean | undefined;
}

export function Input(props: InputProps) {
  const { label, helper, error, id, className, inputClassName, required, readOnly, ...input } = props;
  const { isNumber = isOneOf(['decimal', 'numeric'], input.inputMode), ...rest } = input;
  return (
    <LabelledControl
      {...{ label, helper, error, id, className, required, readOnly }}
      controlClassName={inputClassName}
    >
      {(attributes) => (
        <input onWheel={keepNumber} {...(isNumber && replacedNumber)} {...rest} {...attributes} />
      )}
    </LabelledControl>
  );
}

/** Browsers let the wheel change a focused number: scrolling on would alter a price that nobody looks at. */
function keepNumber({ currentTarget }: WheelEvent<HTMLInputElement>) {
  if (currentTarget.type === 'number') currentTarget.blur();
}
