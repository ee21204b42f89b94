/*
 * Measures an element in ems and again whenever its size changes, so that layouts can follow the
 * font size as well as the width.
 */
import { type RefObject, useLayoutEffect, useState } from 'react';

/** The width of the element, in ems of its own text. */
export function useRoom(element: RefObject<HTMLElement | null>): number {
  // Unlimited until measured; the layout effect corrects it before the browser paints.
  const [room, setRoom] = useState(Number.POSITIVE_INFINITY);
  useLayoutEffect(() => {
    const frame = element.current;
    if (!frame) return;
    const look = () => {
      const em = Number.parseFloat(getComputedStyle(frame).fontSize);
      // 840 pixels at a font size of 14 give 60.
      setRoom(frame.clientWidth / em);
    };
    look();
    const observer = new ResizeObserver(look);
    observer.observe(frame);
    return () => observer.disconnect();
  }, [element]);
  return room;
}
