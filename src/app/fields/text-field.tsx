import { memo } from 'react';
import { pickFields } from '@/lib/values.ts';
import { Input, type InputProps, NumberField, Textarea } from '@/ui/index.ts';
import { MaskedInput } from './masked-input.tsx';

export interface TextFieldProps extends Omit<InputProps, 'value' | 'onChange'> {
  value: string;
  /** `unreadable` is for what should be a number and is none. */
  onChange: (text: string, unreadable?: string) => void;
  mask?: (typed: string) => string;
  isNumber?: boolean;
  /** For texts of several lines. */
  rows?: number;
}

const SHARED_WITH_AREA = [
  ...(['id', 'label', 'aria-label', 'helper', 'error', 'className', 'value', 'placeholder'] as const),
  ...(['required', 'readOnly', 'autoFocus', 'isReplaced'] as const),
];

/**
 * A text of a form: its label, the control, then its error or else its hint. A visit has a hundred of them: while one is
 * typed into, the others aren't drawn anew.
 */
export const TextField = memo(function TextField(props: TextFieldProps) {
  const { mask, rows, isNumber = props.inputMode === 'decimal', onChange, ...input } = props;
  if (rows) {
    const area = pickFields(input, SHARED_WITH_AREA);
    return <Textarea {...area} rows={rows} onChange={({ target }) => onChange(target.value)} />;
  }
  if (mask) return <MaskedInput {...input} mask={mask} onChange={onChange} />;
  if (isNumber) return <NumberField {...input} onChange={onChange} />;
  return <Input {...input} onChange={({ target }) => onChange(target.value)} />;
});
