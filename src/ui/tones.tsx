export type StatusTone = 'neutral' | 'info' | 'success' | 'warning' | 'danger';
export type AlertTone = Exclude<StatusTone, 'neutral'>;

/** The neutral tone is the absence of one. */
export function toneClass(tone: StatusTone | undefined): string | undefined {
  return tone && tone !== 'neutral' ? `tone-${tone}` : undefined;
}

/** The shape that tells a tone to those who don't see its colour. */
export function ToneMark({ tone }: { tone: StatusTone | undefined }) {
  return toneClass(tone) ? <i className="mark" aria-hidden="true" /> : null;
}
