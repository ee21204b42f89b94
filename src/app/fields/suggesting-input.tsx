import { useId } from 'react';
import { Input, type InputProps } from '@/ui/index.ts';

export interface SuggestingInputProps extends Omit<InputProps, 'value' | 'onChange' | 'list'> {
  value: string;
  onChange: (text: string) => void;
  /** Each is offered once. */
  suggestions: readonly string[];
  /** What the list says of one, where its text alone doesn't tell enough. */
  describe?: (suggestion: string) => string | undefined;
}

/** A text that usually is one of those known already. */
export function SuggestingInput({ suggestions, describe, onChange, ...input }: SuggestingInputProps) {
  const listId = useId();
  return (
    <>
      <Input autoComplete="off" {...input} list={listId} onChange={({ target }) => onChange(target.value)} />
      <datalist id={listId}>
        {[...new Set(suggestions)].map((suggestion) => (
          <option key={suggestion} value={suggestion}>
            {describe?.(suggestion)}
          </option>
        ))}
      </datalist>
    </>
  );
}
