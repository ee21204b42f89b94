import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';

interface FactsProps {
  /** One below the other, for narrow panels. */
  inRows?: boolean | undefined;
  children: ReactNode;
}

/** What is known of a record, to be read and not edited. */
export function Facts({ inRows, children }: FactsProps) {
  return <dl className={joinClassNames('erp-facts', inRows && 'erp-facts--rows')}>{children}</dl>;
}

export function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}
