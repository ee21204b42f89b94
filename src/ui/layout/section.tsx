/*
 * Gives a block of content its heading, either as a main section or as a panel at its side. Both
 * pass their heading props to `SectionHead`, which differs between them only in heading level.
 */
import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';
import { ActionBar } from './containers.tsx';

interface HeadingProps {
  title?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
}

function SectionHead({ level: Heading, title, description, actions }: HeadingProps & { level: 'h2' | 'h3' }) {
  // Without this, a section that has only content would still get an empty header. An empty string
  // counts as absent.
  if (!title && !description && !actions) return null;
  return (
    <header className="erp-section__head">
      <div>
        {title && <Heading>{title}</Heading>}
        {description && <p className="erp-desc">{description}</p>}
      </div>
      {actions && <ActionBar>{actions}</ActionBar>}
    </header>
  );
}

export interface SectionProps extends HeadingProps {
  className?: string | undefined;
  children?: ReactNode;
}

/**
 * Whatever isn't `className` or `children` goes on to the head, so a new heading prop needs no
 * change here.
 */
export function Section({ className, children, ...head }: SectionProps) {
  return (
    <section className={joinClassNames('erp-section', className)}>
      <SectionHead level="h2" {...head} />
      {children}
    </section>
  );
}

export function SupportingPanel({ className, children, ...head }: SectionProps) {
  return (
    <aside className={joinClassNames('erp-support', className)}>
      <SectionHead level="h3" {...head} />
      <div className="erp-support__body">{children}</div>
    </aside>
  );
}
