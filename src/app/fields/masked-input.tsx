import { type ChangeEvent, useState } from 'react';
import { Input, type InputProps } from '@/ui/index.ts';

export interface MaskedInputProps extends Omit<InputProps, 'value' | 'onChange'> {
  value: string;
  onChange: (text: string) => void;
  /** Gives the text its form; half a text gives the beginning of the same form. */
  mask: (typed: string) => string;
}

/** A CPF, phone or postal code that gets its punctuation while it is typed. */
export function MaskedInput({ mask, onChange, onBlur, onKeyDown, ...input }: MaskedInputProps) {
  /** What doesn't fit yet, until the wrong digit is deleted: cut off at once, a phone's last one was gone for good. */
  const [crowded, setCrowded] = useState({ typed: '', text: '' });

  const value = crowded.text === input.value ? crowded.typed : input.value;

  function change({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) {
    const cursor = target.selectionStart ?? target.value.length;
    let before = target.value.slice(0, cursor);
    let after = target.value.slice(cursor);
    // The mask puts a deleted hyphen back: the digit beyond it was meant, and stayed beside the one typed in its place.
    const isRestored = mask(target.value) === value && charactersOf(target.value) === charactersOf(value);
    if (nativeEvent instanceof InputEvent && isRestored) {
      if (nativeEvent.inputType === 'deleteContentBackward') before = before.replace(/\w\W*$/, '');
      if (nativeEvent.inputType === 'deleteContentForward') after = after.replace(/^\W*\w/, '');
    }
    const typed = before + after;
    const text = mask(typed);
    const beforeCursor = mask(before);
    if (charactersOf(text) === charactersOf(beforeCursor + after)) {
      // Written here: a value set by React throws the cursor to the end, away from the digit being mended.
      target.value = text;
      target.setSelectionRange(beforeCursor.length, beforeCursor.length);
      setCrowded({ typed: text, text });
    } else setCrowded({ typed, text });
    onChange(text);
  }

  const showWhatFits = () => setCrowded({ typed: '', text: '' });

  return (
    <Input
      {...input}
      value={value}
      // Of a fixed length, "02:30" would swallow the 0900 that somebody types behind it.
      isReplaced
      onChange={change}
      onBlur={(event) => {
        showWhatFits();
        onBlur?.(event);
      }}
      onKeyDown={(event) => {
        // It saves without leaving the field, which went on showing another number than the saved one.
        if (event.key === 'Enter') showWhatFits();
        onKeyDown?.(event);
      }}
    />
  );
}

function charactersOf(text: string): string {
  return text.replace(/\W/g, '').toUpperCase();
}
