/*
 * Draws a search box with a button that empties it. The value and its setter both pass through
 * `useTypedText`, so the input and the clear button go by what that hook returns, not by the props
 * directly.
 */
import { Search, X } from 'lucide-react';
import { useTypedText } from './typed-text.ts';

export interface SearchInputProps {
  value: string;
  onChange: (text: string) => void;
  placeholder?: string | undefined;
  id?: string | undefined;
  autoFocus?: boolean | undefined;
  ariaLabel?: string | undefined;
}

export function SearchInput(props: SearchInputProps) {
  // `ariaLabel` falls back to the placeholder, so `placeholder` must be taken out first: with
  // neither given, both are "Buscar...".
  const { placeholder = 'Buscar...', id, autoFocus, ariaLabel = placeholder } = props;
  const { value, onChange } = useTypedText(props.value, props.onChange);
  return (
    <div className="erp-search">
      <Search className="icon" aria-hidden="true" />
      <input
        className="erp-control"
        type="search"
        autoComplete="off"
        id={id}
        value={value}
        placeholder={placeholder}
        aria-label={ariaLabel}
        // biome-ignore lint/a11y/noAutofocus: the caller asks for it where searching is the purpose of the view
        autoFocus={autoFocus}
        onChange={(event) => onChange(event.target.value)}
      />
      {value !== '' && (
        <button type="button" aria-label="Limpar busca" title="Limpar busca" onClick={() => onChange('')}>
          <X className="icon" aria-hidden="true" />
        </button>
      )}
    </div>
  );
}
