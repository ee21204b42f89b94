import { useEffect, useRef, useState } from 'react';

const BELOW_TOP_BAR_PX = 96;

/** Brings a section into view and the focus to it, for those who don't see the page move. */
export function scrollToSection(id: string): void {
  const section = document.getElementById(id);
  if (!section) return;
  if (!section.hasAttribute('tabindex')) section.tabIndex = -1;
  const isCalm = window.matchMedia('(prefers-reduced-motion: reduce)').matches;
  section.scrollIntoView({ block: 'start', behavior: isCalm ? 'instant' : 'smooth' });
  section.focus({ preventScroll: true });
}

/** The section that is being read, and the way to another. */
export function useSections(ids: readonly string[]) {
  const known = ids.join(' ');
  const [active, setActive] = useState(ids[0] ?? '');
  const chosen = useRef('');
  useEffect(() => {
    const track = () => setActive(findActive(known.split(' '), chosen.current));
    track();
    // The page scrolls within the frame, whose events don't reach the window.
    document.addEventListener('scroll', track, { capture: true, passive: true });
    window.addEventListener('resize', track);
    return () => {
      document.removeEventListener('scroll', track, { capture: true });
      window.removeEventListener('resize', track);
    };
  }, [known]);
  function open(id: string) {
    chosen.current = id;
    setActive(id);
    scrollToSection(id);
  }
  return { active, open };
}

/** The last one whose top has reached the head of the page. */
function findActive(ids: readonly string[], chosen: string): string {
  const topBar = getComputedStyle(document.documentElement).getPropertyValue('--topbar-height');
  const threshold = (Number.parseFloat(topBar) || 0) + BELOW_TOP_BAR_PX;
  const reached = ids.filter((id) => {
    const section = document.getElementById(id);
    return section && section.getBoundingClientRect().top <= threshold;
  });
  // The last ones never get there: the page ends before.
  const isLater = ids.indexOf(chosen) >= reached.length;
  if (isLater && isAtEnd(document.getElementById(chosen))) return chosen;
  return reached.at(-1) ?? ids[0] ?? '';
}

function isAtEnd(section: HTMLElement | null): boolean {
  let page = section?.parentElement;
  while (page && !/auto|scroll/.test(getComputedStyle(page).overflowY)) page = page.parentElement;
  return Boolean(page && page.scrollTop + page.clientHeight >= page.scrollHeight - 2);
}
