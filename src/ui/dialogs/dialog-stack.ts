export interface OpenDialog {
  box: HTMLElement;
  /** Where the focus was when the dialog opened. */
  opener: Element | null;
  onKeyDown: (event: KeyboardEvent) => void;
}

/** Marks a child of the body that dialogs never cut off: an error told by a toast must stay readable. */
export const ABOVE_DIALOGS = 'data-above-dialogs';

/** All open dialogs, the topmost last. They can close in any order. */
const openDialogs: OpenDialog[] = [];
const cutOff = new Set<Element>();
let overflowBefore = '';

/** Gives the action that closes the dialog again. */
export function openDialog(dialog: OpenDialog): () => void {
  if (openDialogs.length === 0) {
    overflowBefore = document.body.style.overflow;
    document.body.style.overflow = 'hidden';
    // One listener for all: the key that closes the topmost dialog must not reach the one below it.
    document.addEventListener('keydown', passToTopmost);
  }
  openDialogs.push(dialog);
  cutOffThePageBehind();
  return () => closeDialog(dialog);
}

function closeDialog(dialog: OpenDialog): void {
  const above = openDialogs[openDialogs.indexOf(dialog) + 1];
  openDialogs.splice(openDialogs.indexOf(dialog), 1);
  if (openDialogs.length === 0) {
    document.body.style.overflow = overflowBefore;
    document.removeEventListener('keydown', passToTopmost);
  }
  cutOffThePageBehind();
  if (!above) returnFocus(dialog.opener);
  // The dialog above was opened from inside this one, which takes that control away with it.
  else if (dialog.box.contains(above.opener)) above.opener = dialog.opener;
}

function passToTopmost(event: KeyboardEvent): void {
  openDialogs.at(-1)?.onKeyDown(event);
}

function cutOffThePageBehind(): void {
  const topmost = openDialogs.at(-1);
  for (const element of document.body.children) {
    const isBehind = topmost && !element.contains(topmost.box) && !element.hasAttribute(ABOVE_DIALOGS);
    if (isBehind && !element.hasAttribute('inert')) {
      element.setAttribute('inert', '');
      cutOff.add(element);
    } else if (!isBehind && cutOff.delete(element)) {
      element.removeAttribute('inert');
    }
  }
}

function returnFocus(opener: Element | null): void {
  if (opener instanceof HTMLElement) opener.focus();
}
