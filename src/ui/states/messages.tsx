/*
 * Messages that stand in the place of content: a block for an empty view, a one-line notice and an
 * error. They hold no state; optional parts are drawn only when given, and the buttons passed as
 * `actions` go into an `ActionBar`. Tones are turned into classes and marks by the shared helpers,
 * so the two toned messages take both from the same value.
 */
import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';
import { ActionBar } from '../layout/containers.tsx';
import { type AlertTone, type StatusTone, ToneMark, toneClass } from '../tones.tsx';

export interface EmptyStateProps {
  title: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  icon?: ReactNode;
}

export function EmptyState({ title, description, actions, icon }: EmptyStateProps) {
  return (
    <div className="erp-empty">
      {icon}
      <h3>{title}</h3>
      {description && <p>{description}</p>}
      {actions && <ActionBar>{actions}</ActionBar>}
    </div>
  );
}

export interface InlineEmptyStateProps {
  tone?: StatusTone | undefined;
  className?: string | undefined;
  children: ReactNode;
}

/**
 * Without a tone both helpers get `undefined`; there is no default here, unlike in `ErrorState`.
 * The content sits in a `p`, so it must be inline.
 */
export function InlineEmptyState({ tone, className, children }: InlineEmptyStateProps) {
  return (
    <p className={joinClassNames('erp-notice', toneClass(tone), className)}>
      <ToneMark tone={tone} />
      <span>{children}</span>
    </p>
  );
}

export interface ErrorStateProps {
  title: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  tone?: AlertTone | undefined;
  /** Where there is more to say than one sentence. */
  children?: ReactNode;
}

/**
 * The alert role has the text announced when it appears, without moving the focus.
 */
export function ErrorState({ title, description, actions, tone = 'danger', children }: ErrorStateProps) {
  return (
    <div className={joinClassNames('erp-error', toneClass(tone))} role="alert" aria-live="assertive">
      <ToneMark tone={tone} />
      <div className="erp-error__text">
        <h3>{title}</h3>
        {description && <p>{description}</p>}
        {children}
      </div>
      {actions && <ActionBar>{actions}</ActionBar>}
    </div>
  );
}
