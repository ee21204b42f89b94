import { putNamedFirst, searchedBy } from '@/lib/search-text.ts';
import { Combobox, type ComboboxProps, type Offer } from '@/ui/index.ts';

type ListProps = 'text' | 'beside' | 'chosen' | 'find' | 'onChoose' | 'onType' | 'nothingFound' | 'children';
/** With what tells it from others, where its text alone doesn't say enough. */
type Suggestion = string | Offer;

export interface SuggestingInputProps extends Omit<ComboboxProps, ListProps> {
  value: string;
  onChange: (text: string) => void;
  /** For what a known text fills in: told once it was chosen, or typed to its end. */
  onDone?: (text: string) => void;
  /** Each is offered once. A function has searched them itself, by more than they show. */
  suggestions: readonly Suggestion[] | ((typed: string) => readonly Suggestion[]);
}

/** More would only be scrolled past. */
const MAX_SUGGESTIONS = 50;

const findsOffer = searchedBy(({ value, name, detail = '' }: Offer) => [value, name, detail]);

/** A text that usually is one of those known already. */
export function SuggestingInput({ value, onChange, onDone, suggestions, ...input }: SuggestingInputProps) {
  const find = (typed: string) => {
    if (typeof suggestions === 'function') return suggestions(typed).map(toOffer);
    const found = listDifferent(suggestions).filter(findsOffer(typed));
    return putNamedFirst(found, typed).slice(0, MAX_SUGGESTIONS);
  };
  return (
    <Combobox
      {...input}
      text={value}
      chosen={value}
      find={find}
      onChoose={onDone ?? onChange}
      onType={onChange}
      onTyped={onDone}
    />
  );
}

/** Of several with one text, the first is the one that typing it finds. */
function listDifferent(suggestions: readonly Suggestion[]): Offer[] {
  const offers = new Map<string, Offer>();
  for (const offer of suggestions.map(toOffer)) if (!offers.has(offer.value)) offers.set(offer.value, offer);
  return [...offers.values()];
}

function toOffer(suggestion: Suggestion): Offer {
  return typeof suggestion === 'string' ? { value: suggestion, name: suggestion } : suggestion;
}
