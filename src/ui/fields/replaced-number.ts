import type { FocusEvent, MouseEvent, PointerEvent } from 'react';

/** The number that has the focus, until it is clicked. */
let entered: HTMLInputElement | null = null;
let isMouse = false;

/**
 * What is typed into a number replaces it: beside the "0" that stood there, "12" would become 120. Another click places
 * the cursor, to mend a digit.
 */
export const replacedNumber = {
  onPointerDown({ currentTarget, pointerType }: PointerEvent<HTMLInputElement>) {
    isMouse = pointerType === 'mouse';
    // Pressed upon, a selection would be given up after the click.
    if (isMouse && entered === currentTarget) currentTarget.setSelectionRange(0, 0);
  },
  onFocus({ currentTarget }: FocusEvent<HTMLInputElement>) {
    entered = currentTarget;
    if (!isMouse) currentTarget.select();
  },
  // Only now it shows whether a mouse drew over a part, which is then replaced alone.
  onClick({ currentTarget }: MouseEvent<HTMLInputElement>) {
    const { selectionStart, selectionEnd } = currentTarget;
    if (isMouse && entered === currentTarget && selectionStart === selectionEnd) currentTarget.select();
    entered = null;
    isMouse = false;
  },
};
