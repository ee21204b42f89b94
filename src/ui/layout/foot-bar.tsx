import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';

export interface FootBarProps {
  className?: string | undefined;
  /** The actions, in order of use. */
  children: ReactNode;
  /** Far right: what destroys, or what moves the work on. */
  end?: ReactNode;
}

/** The actions of a record, always in sight at the foot of the page. */
export function FootBar({ className, children, end }: FootBarProps) {
  return (
    <footer ref={tellHeight} className={joinClassNames('erp-foot', className)}>
      {children}
      {end && <div className="erp-foot__end">{end}</div>}
    </footer>
  );
}

/** Toasts float just above it, however many rows its buttons take. */
function tellHeight(foot: HTMLElement) {
  const { style } = document.documentElement;
  const observer = new ResizeObserver(() => style.setProperty('--foot-height', `${foot.offsetHeight}px`));
  observer.observe(foot);
  return () => {
    observer.disconnect();
    style.removeProperty('--foot-height');
  };
}
