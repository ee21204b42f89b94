/*
 * Draws a controlled tab list with one optional panel. The parent holds `selected`; a click and an
 * arrow key both only report the wanted id through `onSelect`. Ids built on one `useId` value tie
 * tabs and panel together and let the key handler find the button to focus.
 */
import { type KeyboardEvent, type ReactNode, useId } from 'react';

export interface Tab<Id extends string> {
  id: Id;
  label: ReactNode;
}

export interface TabsProps<Id extends string> {
  /** What the tabs choose between, for assistive technology. */
  label: string;
  tabs: readonly Tab<Id>[];
  selected: Id;
  onSelect: (id: Id) => void;
  /** The content of the selected tab. */
  children?: ReactNode;
}

const STEPS: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };

/** Tabs change the content; for another view of the same content use `Segments`. */
export function Tabs<Id extends string>({ label, tabs, selected, onSelect, children }: TabsProps<Id>) {
  const id = useId();
  const panelId = `${id}-panel`;

  function moveByArrow(event: KeyboardEvent<HTMLElement>) {
    const step = STEPS[event.key];
    if (!step) return;
    const at = tabs.findIndex((tab) => tab.id === selected) + step;
    // Adding the length before the remainder wraps the left end: of three tabs, ArrowLeft on the
    // first gives -1, and (-1 + 3) % 3 is 2, the last. Without tabs the index is NaN and `next`
    // undefined.
    const next = tabs[(at + tabs.length) % tabs.length];
    if (!next) return;
    event.preventDefault();
    onSelect(next.id);
    // Works before the parent has drawn the new selection, as a button with `tabIndex` -1 still
    // takes focus from a script.
    document.getElementById(`${id}-${next.id}`)?.focus();
  }

  return (
    <>
      <div className="erp-tabs" role="tablist" aria-label={label} onKeyDown={moveByArrow}>
        {tabs.map((tab) => (
          <button
            key={tab.id}
            type="button"
            role="tab"
            id={`${id}-${tab.id}`}
            aria-selected={tab.id === selected}
            aria-controls={children ? panelId : undefined}
            tabIndex={tab.id === selected ? 0 : -1}
            onClick={() => onSelect(tab.id)}
          >
            {tab.label}
          </button>
        ))}
      </div>
      {children && (
        <div role="tabpanel" id={panelId} aria-labelledby={`${id}-${selected}`}>
          {children}
        </div>
      )}
    </>
  );
}
