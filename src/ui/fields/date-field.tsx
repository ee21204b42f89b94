import { type FocusEvent, useState } from 'react';
import { Input, type InputProps } from './input.tsx';
import { completeTypedYear, hasWholeYear } from './typed-year.ts';

export interface DateFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'type'> {
  /** yyyy-mm-dd, or empty. */
  value: string;
  onChange: (date: string) => void;
}

/** The browser reports the year 2026 as 2, 20, 202 and 2026 while it is typed: only the last is passed on. */
export function DateField({ value, onChange, onBlur, ...rest }: DateFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);

  function change(date: string) {
    setTyped(date);
    if (date === '' || hasWholeYear(date)) onChange(date);
  }

  function leave(event: FocusEvent<HTMLInputElement>) {
    const date = typed && completeTypedYear(typed, new Date().getFullYear());
    if (date && date !== typed) onChange(date);
    setTyped(null);
    onBlur?.(event);
  }

  return (
    <Input
      // Without an end the browser takes years of six digits.
      max="9999-12-31"
      {...rest}
      type="date"
      value={typed ?? value}
      onChange={(event) => change(event.target.value)}
      onBlur={leave}
    />
  );
}
