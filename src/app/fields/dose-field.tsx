import { useState } from 'react';
import { keepUnit } from '@/lib/money-input.ts';
import { TextField, type TextFieldProps } from './text-field.tsx';

/** A dose gives way to what is typed over it, but for its unit: of "1,1 mg/kg", typed over as "2", nobody would know 2 what. */
export function DoseField({ value, onChange, ...input }: Omit<TextFieldProps, 'mask' | 'rows' | 'isNumber'>) {
  const [before, setBefore] = useState('');

  function finish() {
    const dose = keepUnit(value, before);
    if (dose !== value) onChange(dose);
  }

  return (
    <TextField
      isReplaced
      {...input}
      value={value}
      onChange={onChange}
      // Its own `onFocus` is what has the text replaced.
      onFocusCapture={() => setBefore(value)}
      onBlur={finish}
      onKeyDown={({ key }) => {
        // Enter saves a dialog without leaving the field.
        if (key === 'Enter') finish();
      }}
    />
  );
}
