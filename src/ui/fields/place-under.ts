const GAP_PX = 4;
/** Between the list and the edge of the window. */
const MARGIN_PX = 16;
/** Narrower, the details that tell namesakes apart would be cut. */
const LEAST_WIDTH_PX = 358;
/** Three entries of two lines, four, and eight. */
const LEAST_HEIGHT_PX = 182;
const GOOD_HEIGHT_PX = 240;
const MOST_HEIGHT_PX = 472;

/** Scrolls the field up where the window, or a phone's keyboard, leaves no room for a list under it. */
export function makeRoomUnder(field: HTMLElement): void {
  if (measureRoom(field).below < GOOD_HEIGHT_PX)
    field.scrollIntoView({ block: 'start', behavior: 'instant' });
}

/** Under its field; above it only where nothing could make room. */
export function placeUnder(field: HTMLElement, list: HTMLElement): void {
  const box = field.getBoundingClientRect();
  const { above, below } = measureRoom(field);
  const isAbove = below < LEAST_HEIGHT_PX && above > below;
  const widest = document.documentElement.clientWidth - 2 * MARGIN_PX;
  const width = Math.min(Math.max(box.width, LEAST_WIDTH_PX), widest);
  Object.assign(list.style, {
    width: `${width}px`,
    left: `${Math.max(MARGIN_PX, Math.min(box.left, widest + MARGIN_PX - width))}px`,
    top: isAbove ? 'auto' : `${box.bottom + GAP_PX}px`,
    bottom: isAbove ? `${window.innerHeight - box.top + GAP_PX}px` : 'auto',
    maxHeight: `${Math.min(isAbove ? above : below, MOST_HEIGHT_PX)}px`,
  });
}

/** Within what a phone shows beside its keyboard. */
function measureRoom(field: HTMLElement) {
  const { top, bottom } = field.getBoundingClientRect();
  const { offsetTop, height } = window.visualViewport ?? { offsetTop: 0, height: window.innerHeight };
  return { above: top - offsetTop - 2 * GAP_PX, below: offsetTop + height - bottom - 2 * GAP_PX };
}
