/*
 * Shows a status as a tone mark followed by its text, as a pill or within running text, with mark
 * and class taken from the same `tone` so that shape and colour agree.
 */
import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';
import { type StatusTone, ToneMark, toneClass } from '../tones.tsx';

export interface BadgeProps {
  tone?: StatusTone | undefined;
  /**
   * Without it a badge is 'md', which adds no class to `erp-badge`.
   */
  size?: 'sm' | 'md' | undefined;
  children: ReactNode;
}

export function Badge({ tone, size = 'md', children }: BadgeProps) {
  return (
    <span className={joinClassNames('erp-badge', size === 'sm' && 'erp-badge--sm', toneClass(tone))}>
      <ToneMark tone={tone} />
      {children}
    </span>
  );
}

export interface StatusMarkProps {
  tone: StatusTone;
  className?: string | undefined;
  children: ReactNode;
}

/** A status within running text or a table: shape, word and colour, without the pill. */
export function StatusMark({ tone, className, children }: StatusMarkProps) {
  return (
    <span className={joinClassNames('erp-status-mark', toneClass(tone), className)}>
      <ToneMark tone={tone} />
      {children}
    </span>
  );
}
