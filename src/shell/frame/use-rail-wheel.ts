import { type RefObject, useEffect } from 'react';

/**
 * A wheel turned over the narrow rail scrolls the rail as long as it can follow; after that it scrolls the
 * module beside it, which the user is looking at.
 */
export function useRailWheel(
  isNarrowRail: boolean,
  rail: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
): void {
  useEffect(() => {
    const list = rail.current;
    if (!isNarrowRail || !list) return;
    const passOn = (event: WheelEvent) => {
      if (canFollow(list, event)) return;
      event.preventDefault();
      content.current?.scrollBy({ left: event.deltaX, top: event.deltaY, behavior: 'instant' });
    };
    list.addEventListener('wheel', passOn, { passive: false });
    return () => list.removeEventListener('wheel', passOn);
  }, [isNarrowRail, rail, content]);
}

function canFollow(list: HTMLElement, { deltaX, deltaY }: WheelEvent): boolean {
  if (Math.abs(deltaY) <= Math.abs(deltaX)) return false;
  if (deltaY < 0) return list.scrollTop > 0;
  return Math.ceil(list.scrollTop + list.clientHeight) < list.scrollHeight;
}
