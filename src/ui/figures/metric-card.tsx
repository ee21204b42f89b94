/*
 * Shows a label, a value and an optional description as one card: a button with a pressed state if
 * it can be clicked, otherwise an article.
 */
import type { ReactNode } from 'react';
import { formatCount } from '@/lib/formats.ts';
import { joinClassNames } from '../class-names.ts';
import { type StatusTone, ToneMark, toneClass } from '../tones.tsx';

export interface MetricCardProps {
  label: ReactNode;
  /**
   * A number goes through `formatCount`; anything else, such as an amount formatted beforehand, is
   * shown as it comes.
   */
  value: ReactNode;
  description?: ReactNode;
  tone?: StatusTone | undefined;
  active?: boolean | undefined;
  onClick?: (() => void) | undefined;
  className?: string | undefined;
}

export function MetricCard(props: MetricCardProps) {
  const { label, value, description, tone, active = false, onClick, className } = props;
  const content = (
    <>
      <span>
        <ToneMark tone={tone} />
        {label}
      </span>
      <strong>{typeof value === 'number' ? formatCount(value) : value}</strong>
      {description && <small>{description}</small>}
    </>
  );
  const classes = joinClassNames('erp-metric', toneClass(tone), active && 'is-active', className);
  // Nothing to press, so `active` shows as a class alone: `aria-pressed` belongs on a button.
  if (!onClick) return <article className={classes}>{content}</article>;
  return (
    <button
      type="button"
      className={joinClassNames(classes, 'is-actionable')}
      aria-pressed={active}
      onClick={() => onClick()}
    >
      {content}
    </button>
  );
}
