import {
  type ChangeEvent,
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useDeferredValue,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { onBackButton } from '@/platform/back-button.ts';
import { joinClassNames } from '../class-names.ts';
import { LabelledControl, type LabelledControlProps } from './labelled-control.tsx';
import { makeRoomUnder, placeUnder } from './place-under.ts';
import { countAsEntered, replacing } from './replaced-value.ts';

export interface Offer {
  /** Each is offered once. */
  value: string;
  name: string;
  /** What tells namesakes apart. */
  detail?: string | undefined;
}

type OwnAttributes = 'value' | 'onChange' | 'list' | 'role' | 'type';

export interface ComboboxProps
  extends Omit<ComponentProps<'input'>, keyof LabelledControlProps | OwnAttributes>,
    LabelledControlProps {
  /** What stands in the field while nobody searches. */
  text: string;
  /** Follows the text in grey. */
  beside?: string | undefined;
  /** The value that the text stands for, marked among those on offer. */
  chosen: string;
  /** What a search offers; without any text, what can be chosen without typing. Keep it over several renders. */
  find: (search: string) => readonly Offer[];
  onChoose: (value: string) => void;
  /** Where what is typed counts itself: it then stays as it is until one of the offers is gone to. */
  onType?: (text: string) => void;
  /** Once all of it stands there: "Equi" may become "Equivet", and that "Equivet do Sul". */
  onTyped?: ((text: string) => void) | undefined;
  /** As in other fields: what is typed replaces it. */
  isReplaced?: boolean | undefined;
  /** What the list says when it is empty; without it there is no list then. */
  nothingFound?: string | undefined;
  /** Stands at the field's end. */
  children?: ReactNode;
}

const NONE: readonly Offer[] = [];

/** A field that finds while it is typed into. The keys are those of a list; in a dialog they reach nothing else. */
export function Combobox(props: ComboboxProps) {
  const { label, helper, error, id, className, required, readOnly, ...control } = props;
  const { text, beside, chosen, find, onChoose, onType, onTyped, ...rest } = control;
  const { nothingFound, isReplaced = false, children, ...input } = rest;
  const listId = useId();
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const isTyping = useRef(false);
  /** None while the list is closed. */
  const [search, setSearch] = useState<string | null>(null);
  /** Of the offer that Enter takes. A mouse that only lies there doesn't change it. */
  const [place, setPlace] = useState(-1);
  // The letter shows before thousands of records have been searched for it.
  const sought = useDeferredValue(search);
  const found = useMemo(() => (sought === null ? NONE : find(sought)), [find, sought]);
  const isOpen = search !== null && sought !== null && (found.length > 0 || nothingFound !== undefined);
  useOpenList(isOpen, field, list, close);

  useLayoutEffect(() => {
    // Behind a long name, the caret would push its beginning out of the field.
    if (!onType && search === null && field.current?.matches(':focus')) field.current.setSelectionRange(0, 0);
  }, [onType, search]);

  function open(typed: string) {
    setSearch(typed);
    // Of what was searched for, the first is meant; a list that was only opened asks for a choice.
    setPlace(onType || typed.trim() === '' ? -1 : 0);
  }

  const isOffered = () => find(text).some(({ value, name }) => value === text || name === text);

  // Typed behind an "Equino" that was on offer, another species was "EquinoCanino". Somebody's own words go on.
  const replaced = replacing((input) => {
    if (isReplaced || isOffered()) input.select();
  });

  /** One that is chosen says nothing about what else there is. */
  function openWhole() {
    if (readOnly || search !== null) return;
    open(onType && !isOffered() ? text : '');
  }

  function close() {
    setSearch(null);
    setPlace(-1);
  }

  function finish() {
    close();
    if (isTyping.current) onTyped?.(text);
    isTyping.current = false;
  }

  function choose({ value }: Offer) {
    close();
    isTyping.current = false;
    if (field.current?.matches(':focus')) countAsEntered(field.current);
    onChoose(value);
  }

  function handleTyping({ target }: ChangeEvent<HTMLInputElement>) {
    isTyping.current = true;
    onType?.(target.value);
    open(onType || search !== null ? target.value : withoutChosen(target));
  }

  /** Typed beside a name that was chosen before, the letters begin another search. */
  function withoutChosen({ value, selectionStart }: HTMLInputElement) {
    const caret = selectionStart ?? value.length;
    if (value.slice(caret) === text) return value.slice(0, caret);
    // Pasted over "Boa Vista", "Haras Boa Vista" is no search for any "Haras".
    return value.length === text.length + 1 ? value.replace(text, '') : value;
  }

  function moveTo(next: number) {
    setPlace(next);
    list.current?.querySelectorAll('[role="option"]')[next]?.scrollIntoView({ block: 'nearest' });
  }

  function handleKey(event: KeyboardEvent) {
    const { key, nativeEvent } = event;
    if (readOnly || nativeEvent.isComposing) return;
    if (key === 'Escape' && isOpen) {
      event.stopPropagation();
      // On a tablet the browser would take it for "back", which by then means the dialog.
      event.preventDefault();
      close();
    } else if (key === 'ArrowDown' || key === 'ArrowUp') {
      event.preventDefault();
      if (!isOpen) openWhole();
      else moveTo(key === 'ArrowDown' ? Math.min(place + 1, found.length - 1) : Math.max(place - 1, 0));
    } else if (key === 'Enter') {
      if (onType && place < 0) return finish();
      event.preventDefault();
      if (search === null) return openWhole();
      // Scanners press it right after the last letter, when the list is still that of the letters before.
      takeMarked(search);
    } else if (key === 'Tab' && search !== null) {
      // Whoever fills in a form by keyboard goes on as from a native list: what was found is chosen.
      takeMarked(search);
    }
  }

  function takeMarked(typed: string) {
    const offer = find(typed)[place];
    if (offer) choose(offer);
  }

  const active = isOpen ? found[place] : undefined;
  return (
    <LabelledControl
      {...{ label, helper, error, id, className, required, readOnly }}
      controlClassName={joinClassNames(!onType && !children && !readOnly && 'has-chevron')}
    >
      {({ 'aria-describedby': description, ...attributes }) => (
        <div className="erp-combobox">
          <input
            autoComplete="off"
            // A phone's key would lead to the next field, past what was found.
            enterKeyHint={onType ? undefined : 'done'}
            {...input}
            {...attributes}
            ref={field}
            role="combobox"
            aria-autocomplete="list"
            aria-expanded={isOpen}
            aria-controls={listId}
            aria-activedescendant={active && `${listId}-${place}`}
            aria-describedby={joinClassNames(beside && `${listId}-beside`, description) || undefined}
            value={onType ? text : (search ?? text)}
            onChange={handleTyping}
            {...((isReplaced || onType) && replaced)}
            onClick={(event) => {
              if (isReplaced || onType) replaced.onClick(event);
              openWhole();
            }}
            onBlur={finish}
            onKeyDown={handleKey}
          />
          {beside && search === null && (
            <span className="erp-combobox__beside">
              <i aria-hidden="true">{text}</i>
              <small id={`${listId}-beside`}>{beside}</small>
            </span>
          )}
          {children}
          {isOpen && (
            // biome-ignore lint/a11y/noStaticElementInteractions: the focus stays in the field, or the list would close
            <div
              ref={list}
              className="erp-menu erp-combobox__list"
              popover="manual"
              onMouseDown={(event) => event.preventDefault()}
            >
              {found.length === 0 && <p role="status">{nothingFound}</p>}
              <div id={listId} role="listbox" aria-label="Encontrados">
                {found.map((offer, at) => (
                  // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard chooses from the field
                  <div
                    key={offer.value}
                    id={`${listId}-${at}`}
                    role="option"
                    tabIndex={-1}
                    aria-selected={at === place}
                    className={joinClassNames(offer.value === chosen && 'is-current')}
                    onClick={() => choose(offer)}
                  >
                    <b>{offer.name}</b>
                    {offer.detail && <small>{offer.detail}</small>}
                  </div>
                ))}
              </div>
            </div>
          )}
        </div>
      )}
    </LabelledControl>
  );
}

type Box<Kind extends HTMLElement> = RefObject<Kind | null>;

/** Shows the list over everything, and keeps it at its field while pages scroll and keyboards come and go. */
function useOpenList(
  isOpen: boolean,
  field: Box<HTMLInputElement>,
  list: Box<HTMLDivElement>,
  close: () => void,
) {
  const latestClose = useRef(close);
  useEffect(() => {
    latestClose.current = close;
  });

  useLayoutEffect(() => {
    if (!isOpen) return;
    const place = () => field.current && list.current && placeUnder(field.current, list.current);
    const settle = () => {
      if (field.current) makeRoomUnder(field.current);
      place();
    };
    list.current?.showPopover();
    settle();
    const stop = new AbortController();
    const options = { capture: true, passive: true, signal: stop.signal };
    document.addEventListener('scroll', place, options);
    window.addEventListener('resize', settle, options);
    window.visualViewport?.addEventListener('resize', settle, options);
    return () => stop.abort();
  }, [isOpen, field, list]);

  // "Back" on a phone closes the list before the dialog.
  useEffect(() => (isOpen ? onBackButton(() => latestClose.current()) : undefined), [isOpen]);
}
