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
    <footer className={joinClassNames('erp-foot', className)}>
      {children}
      {end && <div className="erp-foot__end">{end}</div>}
    </footer>
  );
}
