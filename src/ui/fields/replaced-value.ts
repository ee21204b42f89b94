import type { FocusEvent, MouseEvent } from 'react';

type TextControl = HTMLInputElement | HTMLTextAreaElement;

/** The field that has the focus, until it is clicked or typed into. */
let entered: TextControl | null = null;
/** The field that a press gives the focus: the press places its cursor afterwards. */
let pressed: TextControl | null = null;

/** What was chosen for the field is as little mended as what stood there before: the next click marks it, too. */
export function countAsEntered(field: TextControl): void {
  entered = field;
}

/**
 * What is typed into such a field replaces what `select` marks: beside the "0" that stood there, "12" would become 120.
 * Another click places the cursor, to mend a digit.
 */
export function replacing(select: (input: TextControl) => void) {
  function finishPress(field: TextControl) {
    const { selectionStart, selectionEnd, value } = field;
    const isMeant = entered === field || value === '0';
    // Only now it shows whether a mouse drew over a part, which is then replaced alone.
    if (isMeant && selectionStart === selectionEnd) select(field);
    entered = null;
  }

  return {
    onMouseDown({ currentTarget, detail, button }: MouseEvent<TextControl>) {
      // The menu's "Colar" goes by what is marked: "250" was pasted behind the 100 that it should replace.
      if (button !== 0) return;
      if (document.activeElement !== currentTarget) {
        pressed = currentTarget;
        // A list above that closes with the press takes the field from under the finger, and its click goes elsewhere:
        // typed over a quantity of 1, "2" was 12.
        const finishElsewhere = ({ target }: Event) => {
          if (target !== currentTarget && document.activeElement === currentTarget)
            finishPress(currentTarget);
        };
        document.addEventListener('click', finishElsewhere, { capture: true, once: true });
      }
      // Pressed upon, a selection would be given up only after the click, and on phones with the next one.
      else if (detail === 1) currentTarget.setSelectionRange(0, 0);
    },
    onFocus({ currentTarget }: FocusEvent<TextControl>) {
      entered = currentTarget;
      if (pressed !== currentTarget) select(currentTarget);
      // A field that a dialog was opened over comes back with its selection, and the press would end it after the click.
      else currentTarget.setSelectionRange(0, 0);
      pressed = null;
    },
    onInputCapture() {
      entered = null;
    },
    onClick: ({ currentTarget }: MouseEvent<TextControl>) => finishPress(currentTarget),
  };
}

export const replacedText = replacing((input) => input.select());

/** A date that has its time gives way to another date, and its time to another time: each is typed alone. */
export const replacedDate = replacing((input) => {
  const { value, selectionStart } = input;
  const end = value.includes(' ') ? value.indexOf(' ') : value.length;
  if ((selectionStart ?? 0) > end) input.setSelectionRange(end + 1, value.length);
  else input.setSelectionRange(0, end);
});
