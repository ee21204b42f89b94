import { type RefObject, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { type RowWindow, rowsWithin } from './row-window.ts';

/** Shorter lists are drawn whole: the browser's own search then finds every row. */
const ROWS_DRAWN_WHOLE = 40;
/** The list is drawn anew each time it has moved this far; as much more than is in sight is drawn. */
const STEP_PX = 240;
const FIRST_GUESS_PX = 48;

/**
 * Which rows of a long list to draw. The list's element holds one child for each of them, beside the gaps.
 * Whichever ancestor scrolls, what counts is where the list stands in the window.
 */
export function useRowWindow(
  list: RefObject<HTMLElement | null>,
  keys: readonly string[],
  revealKey: string | undefined,
): RowWindow {
  const isLong = keys.length > ROWS_DRAWN_WHOLE;
  const [heights] = useState(() => new Map<string, number>());
  const [likelyHeight, setLikelyHeight] = useState<number>();
  const [top, setTop] = useState(-STEP_PX);
  const [windowHeight, setWindowHeight] = useState(window.innerHeight);
  const heightOf = (key: string) => heights.get(key) ?? likelyHeight ?? FIRST_GUESS_PX;
  const drawn = isLong
    ? rowsWithin(keys.map(heightOf), top, top + windowHeight + 3 * STEP_PX)
    : { from: 0, to: keys.length, above: 0, below: 0 };

  useLayoutEffect(() => {
    if (!isLong || !list.current) return;
    const rows = list.current.querySelectorAll(':scope > :not(.erp-row-gap)');
    let sum = 0;
    rows.forEach((row, place) => {
      const { height } = row.getBoundingClientRect();
      heights.set(keys[drawn.from + place] ?? '', height);
      sum += height;
    });
    // Taken once: a guess that changes would move the rows under the reader's eyes.
    if (rows.length > 0) setLikelyHeight((known) => known ?? sum / rows.length);
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when heights are known; later it would pull the reader back
  useLayoutEffect(() => {
    const row = revealKey === undefined ? -1 : keys.indexOf(revealKey);
    if (!list.current || !isLong || !likelyHeight || row < 0) return;
    bringIntoView(
      list.current,
      keys.slice(0, row).reduce((sum, key) => sum + heightOf(key), 0),
    );
    setTop(topInSight(list.current));
  }, [likelyHeight]);

  useLayoutEffect(() => {
    if (!isLong) return;
    const look = () => {
      // A window that grows shows more of the list, also where the list itself stays.
      setWindowHeight(window.innerHeight);
      if (list.current) setTop(topInSight(list.current));
    };
    // In the same frame: drawn any later, quick scrolling shows a blank table.
    const follow = () => flushSync(look);
    // The page may have moved while a search kept the list short.
    look();
    document.addEventListener('scroll', follow, { capture: true, passive: true });
    window.addEventListener('resize', follow);
    return () => {
      document.removeEventListener('scroll', follow, { capture: true });
      window.removeEventListener('resize', follow);
    };
  }, [isLong, list]);

  return drawn;
}

/** While the list is still further down, its first rows wait there. */
function topInSight(list: HTMLElement): number {
  return (Math.max(Math.floor(-list.getBoundingClientRect().top / STEP_PX), 0) - 1) * STEP_PX;
}

/** Scrolls to a place of the list where no row has been drawn yet. */
function bringIntoView(list: HTMLElement, offset: number): void {
  const frame = list.closest<HTMLElement>('.erp-data-table');
  if (!frame) return;
  const place = document.createElement('i');
  const listTop = list.getBoundingClientRect().top - frame.getBoundingClientRect().top;
  place.style.cssText = `position: absolute; top: ${listTop + offset}px`;
  frame.append(place);
  place.scrollIntoView({ block: 'center', behavior: 'instant' });
  place.remove();
}
