import type { ReactNode } from 'react';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { Input, type InputProps, Textarea } from '@/ui/index.ts';
import { MaskedInput } from './masked-input.tsx';

export interface TextFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'error'> {
  value: string;
  error?: string | undefined;
  onChange: (text: string) => void;
  mask?: (typed: string) => string;
  /** For texts of several lines. */
  rows?: number;
  helper?: ReactNode;
}

/** A text of a form: its label, the control, then its error or else its hint. */
export function TextField({ mask, rows, onChange, ...given }: TextFieldProps) {
  // What is only read asks for nothing and gives no examples.
  const control = given.readOnly ? { ...given, required: false, placeholder: MISSING_VALUE } : given;
  if (mask) return <MaskedInput {...control} mask={mask} onChange={onChange} />;
  if (rows) {
    const { label, className, value, readOnly, placeholder } = control;
    const area = { label, className, value, readOnly, placeholder, rows };
    return <Textarea {...area} onChange={({ target }) => onChange(target.value)} />;
  }
  return <Input {...control} onChange={({ target }) => onChange(target.value)} />;
}
