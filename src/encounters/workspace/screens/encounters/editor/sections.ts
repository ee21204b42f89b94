import { useEffect, useState } from 'react';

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

/** The section that is being read. */
export function useActiveSection(ids: readonly string[]) {
  const known = ids.join(' ');
  const [active, setActive] = useState(ids[0] ?? '');
  useEffect(() => {
    const track = () => setActive(findActive(known.split(' ')));
    track();
    // The page scrolls within the frame, whose events don't reach the window.
    document.addEventListener('scroll', track, { capture: true, passive: true });
    document.addEventListener('focusin', track);
    window.addEventListener('resize', track);
    return () => {
      document.removeEventListener('scroll', track, { capture: true });
      document.removeEventListener('focusin', track);
      window.removeEventListener('resize', track);
    };
  }, [known]);
  return active;
}

/** The last one whose top has reached the head of the page. */
function findActive(ids: readonly string[]): string {
  const topBar = getComputedStyle(document.documentElement).getPropertyValue('--topbar-height');
  const threshold = (Number.parseFloat(topBar) || 0) + BELOW_TOP_BAR_PX;
  const sections = ids.map((id) => document.getElementById(id)).filter((section) => section !== null);
  const topOf = (section: HTMLElement) => section.getBoundingClientRect().top;
  // Phones show them in another order.
  const reached = sections
    .filter((section) => topOf(section) <= threshold)
    .sort((one, other) => topOf(one) - topOf(other));
  // The last ones never get there, the page ends before: there the one that was gone to counts.
  const focused = sections.find((section) => section.contains(document.activeElement));
  const isLater = focused && !reached.includes(focused) && isAtEnd(focused);
  return (isLater ? focused : (reached.at(-1) ?? sections[0]))?.id ?? '';
}

function isAtEnd(section: HTMLElement): boolean {
  let page = section.parentElement;
  while (page && !/auto|scroll/.test(getComputedStyle(page).overflowY)) page = page.parentElement;
  return Boolean(page && page.scrollTop + page.clientHeight >= page.scrollHeight - 2);
}
