/*
 * iPhones 8 and X end with the Safari of iOS 16. What the application needs of newer browsers, as far as it needs it; the
 * styles of popovers stand in `buttons.css`.
 */

const SHOWN = 'data-shown';

if (!('showPopover' in HTMLElement.prototype)) {
  document.documentElement.classList.add('has-no-popovers');
  Object.assign(HTMLElement.prototype, {
    showPopover(this: HTMLElement) {
      show(this, true);
    },
    hidePopover(this: HTMLElement) {
      show(this, false);
    },
  });
  // Before whatever stands around a menu: it may keep the event to itself.
  document.addEventListener('click', handleClick, true);
  document.addEventListener('pointerdown', ({ target }) => hideMenus(target), true);
  document.addEventListener('keydown', ({ key }) => key === 'Escape' && hideMenus(), true);
}

Element.prototype.checkVisibility ??= function isLaidOut(this: Element) {
  return this.getClientRects().length > 0;
};

AbortSignal.any ??= (signals) => {
  const any = new AbortController();
  for (const signal of signals) {
    const follow = () => any.abort(signal.reason);
    if (signal.aborted) follow();
    else signal.addEventListener('abort', follow, { signal: any.signal });
  }
  return any.signal;
};

function show(popover: Element, isShown: boolean): void {
  if (popover.hasAttribute(SHOWN) === isShown) return;
  const newState = isShown ? 'open' : 'closed';
  popover.dispatchEvent(Object.assign(new Event('beforetoggle'), { newState }));
  if (!isShown && popover.contains(document.activeElement)) openerOf(popover)?.focus();
  popover.toggleAttribute(SHOWN, isShown);
  // As in others, once the page has come to rest: a menu closes when it scrolls.
  requestAnimationFrame(() => popover.dispatchEvent(Object.assign(new Event('toggle'), { newState })));
}

function openerOf({ id }: Element): HTMLElement | null {
  return document.querySelector<HTMLElement>(`[popovertarget="${id}"]`);
}

function handleClick(event: MouseEvent): void {
  const opener = event.target instanceof Element && event.target.closest('[popovertarget]');
  const menu = opener && document.getElementById(opener.getAttribute('popovertarget') ?? '');
  if (!menu) return;
  event.preventDefault();
  show(menu, !menu.hasAttribute(SHOWN));
}

function hideMenus(touched: EventTarget | null = null): void {
  for (const menu of document.querySelectorAll(`[popover="auto"][${SHOWN}]`)) {
    const isOwn = touched instanceof Node && [menu, openerOf(menu)].some((box) => box?.contains(touched));
    if (!isOwn) show(menu, false);
  }
}
