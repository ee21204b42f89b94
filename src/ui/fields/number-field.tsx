import { type ChangeEvent, type FocusEvent, type KeyboardEvent, useState } from 'react';
import { isNumberText } from '@/lib/money-input.ts';
import { Input, type InputProps } from './input.tsx';
import { useRepeatedWarning } from './unreadable-text.ts';

export interface NumberFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'type'> {
  value: string;
  /** `unreadable` says so of a text that is no number: the form must not be saved with it. */
  onChange: (text: string, unreadable?: string) => void;
  /** How a finished number is written. */
  write?: ((typed: string) => string) | undefined;
  /** In reais, where "10%" is another thing than 10. */
  isAmount?: boolean | undefined;
}

/**
 * A number as text. What is still being typed is never rewritten: "1500" would become "1,00" at its first digit. The
 * number is written out when the field is left, a pasted one at once; what can't be read stays as it was typed.
 */
export function NumberField({ value, onChange, write, isAmount, error, ...input }: NumberFieldProps) {
  const [isTyping, setIsTyping] = useState(false);
  // The keypad for numbers has no minus: where one makes sense, the field asks for that of letters.
  const mayBeNegative = input.inputMode === 'text';
  const isReadable = (text: string) => isNumberText(text, { mayBeNegative, isAmount });
  const name = input.label ?? input['aria-label'];
  const wanted = (text: string) => (isAmount && text.includes('%') ? 'o valor em reais' : 'só o número');

  useRepeatedWarning(error, !isReadable(value), () => report(value));

  function change({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) {
    const isPasted = nativeEvent instanceof InputEvent && nativeEvent.inputType === 'insertFromPaste';
    setIsTyping(!isPasted);
    report(isPasted ? writeOut(target.value) : target.value);
  }

  function report(text: string) {
    const unreadable =
      typeof name === 'string' ? `${name}: informe ${wanted(text)}.` : `Informe ${wanted(text)}.`;
    onChange(text, isReadable(text) ? undefined : unreadable);
  }

  const writeOut = (text: string) => (write && isReadable(text) ? write(text) : text);

  function finish() {
    // Merely passing through must not change the form. One that came back doesn't know yet what can't be read.
    if (isTyping || !isReadable(value)) report(writeOut(value));
    setIsTyping(false);
  }

  return (
    <Input
      autoComplete="off"
      inputMode="decimal"
      {...input}
      isReplaced
      value={value}
      error={error || (!isTyping && !isReadable(value) && `Informe ${wanted(value)}.`)}
      onChange={change}
      onBlur={(event: FocusEvent<HTMLInputElement>) => {
        finish();
        input.onBlur?.(event);
      }}
      onKeyDown={(event: KeyboardEvent<HTMLInputElement>) => {
        // Enter saves a dialog without leaving the field.
        if (event.key === 'Enter') finish();
        input.onKeyDown?.(event);
      }}
    />
  );
}
