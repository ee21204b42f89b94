import type { ReactNode } from 'react';

/** What is known of a record, to be read and not edited. */
export function Facts({ children }: { children: ReactNode }) {
  return <dl className="erp-facts">{children}</dl>;
}

export function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}
