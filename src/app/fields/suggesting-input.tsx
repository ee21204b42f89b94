import { findsWords, foldSearchText } from '@/lib/search-text.ts';
import { Combobox, type ComboboxProps } from '@/ui/index.ts';

type ListProps = 'text' | 'beside' | 'chosen' | 'find' | 'onChoose' | 'onType' | 'nothingFound' | 'children';

export interface SuggestingInputProps extends Omit<ComboboxProps, ListProps> {
  value: string;
  onChange: (text: string) => void;
  /** Each is offered once. A function has searched them itself, by more than their text. */
  suggestions: readonly string[] | ((typed: string) => readonly string[]);
  /** What the list says of one, where its text alone doesn't tell enough. */
  describe?: (suggestion: string) => string | undefined;
}

/** More would only be scrolled past. */
const MAX_SUGGESTIONS = 50;

/** A text that usually is one of those known already. */
export function SuggestingInput({ value, onChange, suggestions, describe, ...input }: SuggestingInputProps) {
  const search = typeof suggestions === 'function' ? suggestions : searchIn(suggestions);
  const find = (typed: string) =>
    search(typed)
      .slice(0, MAX_SUGGESTIONS)
      .map((name) => ({ value: name, name, detail: describe?.(name) }));
  return (
    <Combobox {...input} text={value} chosen={value} find={find} onChoose={onChange} onType={onChange} />
  );
}

function searchIn(texts: readonly string[]) {
  return (typed: string) => {
    const isFound = findsWords(typed);
    return [...new Set(texts)].filter((text) => isFound(foldSearchText(text)));
  };
}
