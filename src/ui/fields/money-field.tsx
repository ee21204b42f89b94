import { type ChangeEvent, type FocusEvent, useRef } from 'react';
import { formatMoneyInput, parseMoneyInput } from '@/lib/money-input.ts';
import { Input, type InputProps } from './input.tsx';

export interface MoneyFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'type' | 'inputMode'> {
  value: string;
  onChange: (text: string) => void;
  /** How a finished amount is written, for the fields that have a form of their own. */
  write?: ((typed: string) => string) | undefined;
}

/**
 * An amount as text. What is still being typed is never rewritten: "1500" would become "1,00" at its first
 * digit. The amount is written out when the field is left, a pasted one at once.
 */
export function MoneyField({ value, onChange, write = writeAmount, onBlur, ...rest }: MoneyFieldProps) {
  const wasTyped = useRef(false);

  function change({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) {
    const isPasted = nativeEvent instanceof InputEvent && nativeEvent.inputType === 'insertFromPaste';
    wasTyped.current = !isPasted;
    onChange(isPasted ? write(target.value) : target.value);
  }

  function leave(event: FocusEvent<HTMLInputElement>) {
    // Merely passing through must not change the form: it would ask to save what nobody edited.
    if (wasTyped.current) onChange(write(value));
    wasTyped.current = false;
    onBlur?.(event);
  }

  return (
    <Input
      autoComplete="off"
      {...rest}
      type="text"
      inputMode="decimal"
      value={value}
      onChange={change}
      onBlur={leave}
    />
  );
}

function writeAmount(typed: string): string {
  return typed.trim() === '' ? '' : formatMoneyInput(parseMoneyInput(typed));
}
