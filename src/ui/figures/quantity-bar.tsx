import { joinClassNames } from '../class-names.ts';
import type { StatusTone } from '../tones.tsx';
import { toneClass } from '../tones.tsx';

/** The share of a whole, from 0 to 1. Its value must stand beside it as text. */
export function QuantityBar({ share, tone }: { share: number; tone?: StatusTone | undefined }) {
  const percent = Math.min(Math.max(share, 0), 1) * 100;
  return (
    <span className={joinClassNames('ruler', toneClass(tone))} aria-hidden="true">
      <i style={{ width: `${percent}%` }} />
    </span>
  );
}
