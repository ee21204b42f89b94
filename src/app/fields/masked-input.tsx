import type { ChangeEvent } from 'react';
import { Input, type InputProps } from '@/ui/index.ts';

export interface MaskedInputProps extends Omit<InputProps, 'value' | 'onChange'> {
  value: string;
  onChange: (text: string) => void;
  /** Gives the text its form; half a text gives the beginning of the same form. */
  mask: (typed: string) => string;
}

/** A CPF, phone or postal code that gets its punctuation while it is typed. */
export function MaskedInput({ mask, onChange, ...input }: MaskedInputProps) {
  function change({ target }: ChangeEvent<HTMLInputElement>) {
    const typed = target.value;
    const beforeCursor = typed.slice(0, target.selectionStart ?? typed.length);
    const text = mask(typed);
    // Written here: a value set by React throws the cursor to the end, away from the digit being mended.
    target.value = text;
    target.setSelectionRange(mask(beforeCursor).length, mask(beforeCursor).length);
    onChange(text);
  }
  // Of a fixed length, "02:30" would swallow the 0900 that somebody types behind it.
  return <Input {...input} isReplaced onChange={change} />;
}
