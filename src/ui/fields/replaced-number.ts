import type { FocusEvent, MouseEvent, PointerEvent } from 'react';

/** The field that a mouse is entering: only when it is let go shows whether it drew over a part. */
let entered: HTMLInputElement | null = null;

/**
 * What is typed into a number replaces it: beside the "0" that stands there, "12" would become 120. Another click places
 * the cursor, to mend a digit.
 */
export const replacedNumber = {
  onPointerDown({ currentTarget, pointerType }: PointerEvent<HTMLInputElement>) {
    const isEntering = pointerType === 'mouse' && document.activeElement !== currentTarget;
    entered = isEntering ? currentTarget : null;
  },
  onFocus({ currentTarget }: FocusEvent<HTMLInputElement>) {
    if (entered !== currentTarget) currentTarget.select();
  },
  onClick({ currentTarget }: MouseEvent<HTMLInputElement>) {
    const { selectionStart, selectionEnd } = currentTarget;
    if (entered === currentTarget && selectionStart === selectionEnd) currentTarget.select();
    entered = null;
  },
};
