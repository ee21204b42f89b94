/*
 * Frames content as a card with an optional head and footer. The title is an `h3`, one level below
 * that of a `Section`, so a card fits inside one.
 */
import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';

export interface SurfaceCardProps {
  title?: ReactNode;
  eyebrow?: ReactNode;
  description?: ReactNode;
  footer?: ReactNode;
  className?: string | undefined;
  children?: ReactNode;
}

/**
 * Any one of title, eyebrow or description brings up the head, while the body is rendered even
 * without children.
 */
export function SurfaceCard({ title, eyebrow, description, footer, className, children }: SurfaceCardProps) {
  return (
    <section className={joinClassNames('erp-card', className)}>
      {(title || eyebrow || description) && (
        <header className="erp-card__head">
          {eyebrow && <p className="erp-eyebrow">{eyebrow}</p>}
          {title && <h3>{title}</h3>}
          {description && <p className="erp-desc">{description}</p>}
        </header>
      )}
      <div className="erp-card__body">{children}</div>
      {footer && <footer className="erp-card__footer">{footer}</footer>}
    </section>
  );
}
