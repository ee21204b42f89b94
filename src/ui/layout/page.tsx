/*
 * Provides the outer frame of a screen and its heading. The two are independent: a screen puts
 * `PageHeader` among the children of `Page`.
 */
import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';
import { ActionBar } from './containers.tsx';

export interface PageProps {
  as?: 'main' | 'section' | 'article' | 'div' | undefined;
  className?: string | undefined;
  id?: string | undefined;
  children: ReactNode;
}

/**
 * Renamed to `Root` because JSX reads a lowercase tag as a plain element. A page inside another
 * must pass something other than `main`.
 */
export function Page({ as: Root = 'main', className, id, children }: PageProps) {
  return (
    <Root id={id} className={joinClassNames('erp-page', className)}>
      {children}
    </Root>
  );
}

export interface PageHeaderProps {
  kicker?: ReactNode;
  title: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
}

/**
 * Optional parts leave no empty elements behind when absent.
 */
export function PageHeader({ kicker, title, description, actions }: PageHeaderProps) {
  return (
    <header className="erp-page-header">
      <div>
        {kicker && <p className="erp-kicker">{kicker}</p>}
        <h1>{title}</h1>
        {description && <p className="erp-desc">{description}</p>}
      </div>
      {actions && <ActionBar>{actions}</ActionBar>}
    </header>
  );
}
