import type { ComponentProps, WheelEvent } from 'react';
import { isOneOf } from '@/lib/values.ts';
import { LabelledControl, type LabelledControlProps } from './labelled-control.tsx';
import { replacedText } from './replaced-value.ts';

export interface InputProps
  extends Omit<ComponentProps<'input'>, keyof LabelledControlProps>,
    LabelledControlProps {
  inputClassName?: string | undefined;
  /** What is typed takes the place of what stands there, as it does with all numbers. */
  isReplaced?: boolean | undefined;
}

export function Input(props: InputProps) {
  const { label, helper, error, id, className, inputClassName, required, readOnly, ...input } = props;
  const { isReplaced = isOneOf(['decimal', 'numeric'], input.inputMode), ...rest } = input;
  return (
    <LabelledControl
      {...{ label, helper, error, id, className, required, readOnly }}
      controlClassName={inputClassName}
    >
      {(attributes) => (
        <input onWheel={keepNumber} {...(isReplaced && replacedText)} {...rest} {...attributes} />
      )}
    </LabelledControl>
  );
}

/** Browsers let the wheel change a focused number: scrolling on would alter a price that nobody looks at. */
function keepNumber({ currentTarget }: WheelEvent<HTMLInputElement>) {
  if (currentTarget.type === 'number') currentTarget.blur();
}
