/*
 * Shows an input with a list of matching clients under it, usable by mouse and by keyboard. The
 * parent owns the search text, while the open state and the highlighted place are kept here. The
 * clients are sorted and prepared once per client list, and a deferred copy of the text picks the
 * matches to draw. Choosing clears the text, closes the list and then reports the client.
 */
import { type KeyboardEvent, useDeferredValue, useId, useMemo, useRef, useState } from 'react';
import { formatDocument } from '@/lib/input-masks.ts';
import { type Client, clientDisplayName, sortClientsForSelection } from '@/patients/model/client.ts';
import { prepareClientSearch, type SearchableClient, searchClients } from '@/patients/model/client-search.ts';
import { joinClassNames } from '@/ui/index.ts';
import './client-combobox.css';

const MIN_CHARS = 2;
const MAX_RESULTS = 8;

interface ClientComboboxProps {
  clients: readonly Client[];
  clientId: string;
  clientName: string;
  readOnly: boolean;
  /** A new visit begins with it. */
  autoFocus: boolean;
  search: string;
  onSearch: (text: string) => void;
  onChoose: (client: Client) => void;
}

/** Finds one of thousands of clients by name, city, document or phone. */
export function ClientCombobox(props: ClientComboboxProps) {
  const { clients, clientId, clientName, readOnly, autoFocus, search, onSearch, onChoose } = props;
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [place, setPlace] = useState(0);
  // Sorting and preparing touch every client, so this depends on the list alone and not on the
  // text typed.
  const searchable = useMemo(() => prepareClientSearch(sortClientsForSelection(clients)), [clients]);
  // The letter shows before five thousand clients have been searched for it.
  const sought = useDeferredValue(search.trim());
  const found = useMemo(() => findClients(searchable, sought), [searchable, sought]);

  function close() {
    setIsOpen(false);
    setPlace(0);
  }

  function choose(client: Client) {
    onSearch('');
    close();
    onChoose(client);
  }

  function highlight(next: number) {
    setPlace(next);
    // A place can serve as a child index because the hint paragraph is drawn only when there are
    // no options.
    list.current?.children[next]?.scrollIntoView({ block: 'nearest' });
  }

  function handleKey(event: KeyboardEvent) {
    if (event.key === 'Escape') {
      // While the list is open, Escape only closes it and does not reach handlers further out,
      // such as those of a surrounding dialog. Pressed again, it goes through.
      if (isOpen) event.stopPropagation();
      onSearch('');
      close();
      return;
    }
    // Tab keeps its normal effect; the blur it causes closes the list.
    if (event.key === 'Tab') return;
    setIsOpen(true);
    // The highlight stops at both ends. With 8 matches, place 7 stays 7; with none, the inner
    // maximum turns -1 into 0.
    if (event.key === 'ArrowDown') highlight(Math.min(place + 1, Math.max(0, found.length - 1)));
    else if (event.key === 'ArrowUp') highlight(Math.max(place - 1, 0));
    else if (event.key !== 'Enter') return;
    // Only the arrows and Enter get here: the caret must not jump, nor a surrounding form be
    // submitted.
    event.preventDefault();
    if (event.key !== 'Enter') return;
    // Pressed right after the last letter, the list may still be that of the letters before.
    const current = findClients(searchable, search.trim());
    // The fresh list may be shorter than the one drawn. With place 5 and only 3 matches, the first
    // is taken.
    const chosen = current[place] ?? current[0];
    if (chosen) choose(chosen);
  }

  // Also decides what the input shows: the search text while the list is visible, otherwise the
  // chosen client's name.
  const isShown = isOpen && !readOnly;
  return (
    <div className="client-search">
      <input
        id={id}
        className="erp-control"
        role="combobox"
        aria-label="Cliente / Proprietário"
        autoComplete="off"
        aria-expanded={isShown}
        aria-controls={`${id}-list`}
        aria-autocomplete="list"
        aria-activedescendant={isShown && found[place] ? `${id}-${found[place].id}` : undefined}
        placeholder="Pesquisar cliente pelo nome, documento ou cidade"
        readOnly={readOnly}
        // biome-ignore lint/a11y/noAutofocus: a new visit begins with its client
        autoFocus={autoFocus}
        value={isShown ? search : clientName || search}
        onFocus={() => setIsOpen(true)}
        onBlur={close}
        onChange={({ target }) => {
          onSearch(target.value);
          setIsOpen(true);
          // The matches are about to change, so the old place would point at some other client.
          setPlace(0);
        }}
        onKeyDown={handleKey}
      />
      {isShown && (
        <div
          ref={list}
          id={`${id}-list`}
          className="client-search__found"
          role="listbox"
          aria-label="Clientes"
        >
          {found.length === 0 && (
            <p>
              {search.trim().length < MIN_CHARS
                ? `Digite pelo menos ${MIN_CHARS} caracteres para pesquisar clientes.`
                : 'Nenhum cliente encontrado.'}
            </p>
          )}
          {found.map((client, at) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard chooses from the input
            <div
              key={client.id}
              id={`${id}-${client.id}`}
              role="option"
              tabIndex={-1}
              aria-selected={at === place}
              className={joinClassNames(client.id === clientId && 'is-current')}
              // The focus stays in the input, which would close the list before the click.
              onMouseDown={(event) => event.preventDefault()}
              onMouseMove={() => setPlace(at)}
              onClick={() => choose(client)}
            >
              <b>{clientDisplayName(client)}</b>
              <small>{describeClient(client)}</small>
            </div>
          ))}
        </div>
      )}
    </div>
  );
}

function findClients(clients: readonly SearchableClient[], search: string): readonly Client[] {
  // One letter gives an empty list without any search; from two letters on, at most 8 matches are
  // returned.
  return search.length < MIN_CHARS ? [] : searchClients(clients, search).slice(0, MAX_RESULTS);
}

function describeClient({ city, document, type, email }: Client): string {
  // Blank parts are dropped before joining, so a client without a document shows city and email
  // with a single dot between them.
  return [city, formatDocument(document, type), email]
    .map((text) => text.trim())
    .filter(Boolean)
    .join(' • ');
}
