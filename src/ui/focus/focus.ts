export const FOCUSABLE_SELECTOR =
  'a[href], button:not(:disabled), textarea:not(:disabled), input:not(:disabled), select:not(:disabled), [tabindex]:not([tabindex="-1"])';

export const INVALID_FIELD_SELECTOR = '[aria-invalid="true"], .is-invalid, [data-invalid="true"]';

export const FOCUSABLE_FIELD_SELECTOR =
  'input:not([type="hidden"]):not(:disabled), select:not(:disabled), textarea:not(:disabled), button:not(:disabled), [tabindex]:not([tabindex="-1"])';

const FIELD_SELECTOR = '.erp-field, label, [data-form-field]';

/** From the form outwards: an error inside a dialog must never lead to a field of the page behind it. */
const FORM_SELECTORS = [
  '[data-form-root]',
  '.erp-modal__body',
  '.erp-modal',
  '.erp-operational-detail',
  '.erp-page',
];

/** By the second frame from now the screen shows the change that asked for this. */
export function runAfterTwoFrames(callback: () => void): void {
  if (typeof window === 'undefined') return;
  requestAnimationFrame(() => requestAnimationFrame(callback));
}

export function scrollElementToTop(element: Element | null | undefined): void {
  element?.scrollTo({ top: 0, left: 0, behavior: 'instant' });
}

/** Focuses the element that shows a record; a screen marks it with `data-screen-flow-anchor`. */
export function focusScreenFlowAnchor(id: string | null | undefined, scope: string): void {
  if (!id) return;
  runAfterTwoFrames(() => {
    const anchor = CSS.escape(`${scope}:${id}`);
    bringToFocus(document.querySelector<HTMLElement>(`[data-screen-flow-anchor="${anchor}"]`));
  });
}

/** The page stays where it is: the user may be looking at another field of the form. */
export function focusFirstField(form: ParentNode | null): void {
  firstFocusableField(form)?.focus({ preventScroll: true });
}

export function findFirstInvalidField(root: ParentNode): HTMLElement | null {
  return (
    focusableFieldAt(root.querySelector<HTMLElement>(INVALID_FIELD_SELECTOR)) ??
    firstFocusableField(root.querySelector('.erp-field__error')?.closest(FIELD_SELECTOR)) ??
    firstFocusableField(root)
  );
}

export function focusFirstInvalidField(root: ParentNode | null | undefined): boolean {
  return root ? bringToFocus(findFirstInvalidField(root)) : false;
}

/** Of the fields in error the one that shows one of the `messages`: others may only ask to be filled in some day. */
export function focusFirstInvalidFieldNear(
  element: Element | null | undefined,
  messages: readonly string[] = [],
): boolean {
  if (!element) return false;
  const forms = FORM_SELECTORS.flatMap((selector) => element.closest(selector) ?? []);
  const told = forms
    .flatMap((form) => [...form.querySelectorAll('.erp-field__error')])
    .find(({ textContent }) => messages.includes(textContent.trim()));
  const field = firstFocusableField(told?.closest(FIELD_SELECTOR));
  return field ? bringToFocus(field) : focusFirstInvalidField(forms[0] ?? document);
}

/** The element itself, or, for a group of radio buttons, the first control inside it. */
function focusableFieldAt(element: HTMLElement | null): HTMLElement | null {
  return element?.matches(FOCUSABLE_FIELD_SELECTOR) ? element : firstFocusableField(element);
}

function firstFocusableField(root: ParentNode | null | undefined): HTMLElement | null {
  return root?.querySelector<HTMLElement>(FOCUSABLE_FIELD_SELECTOR) ?? null;
}

function bringToFocus(element: HTMLElement | null): boolean {
  if (!element) return false;
  element.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' });
  element.focus({ preventScroll: true });
  return true;
}
