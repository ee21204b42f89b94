import { type RefObject, useLayoutEffect, useState } from 'react';

/** Whether the element is at least this wide, in ems of its own text. */
export function useHasRoom(element: RefObject<HTMLElement | null>, ems: number): boolean {
  const [hasRoom, setHasRoom] = useState(true);
  useLayoutEffect(() => {
    const frame = element.current;
    if (!frame) return;
    const look = () => {
      const em = Number.parseFloat(getComputedStyle(frame).fontSize);
      setHasRoom(frame.clientWidth >= ems * em);
    };
    look();
    const observer = new ResizeObserver(look);
    observer.observe(frame);
    return () => observer.disconnect();
  }, [element, ems]);
  return hasRoom;
}
