import { type RefObject, useLayoutEffect, useState } from 'react';

/** Whether the element is at least as wide as this many letters "m" of its own text size. */
export function useHasRoom(element: RefObject<HTMLElement | null>, letters: number): boolean {
  const [hasRoom, setHasRoom] = useState(true);
  useLayoutEffect(() => {
    const frame = element.current;
    if (!frame) return;
    const look = () => {
      const letterWidth = Number.parseFloat(getComputedStyle(frame).fontSize);
      setHasRoom(frame.clientWidth >= letters * letterWidth);
    };
    look();
    const observer = new ResizeObserver(look);
    observer.observe(frame);
    return () => observer.disconnect();
  }, [element, letters]);
  return hasRoom;
}
