/*
 * Draws a sync button from a headline that the caller has already built, and leaves the opening to
 * onOpen. It reads no app state and has no form of its own for phones; only the open work is left
 * out when empty.
 */
import { Badge, joinClassNames, ToneMark, toneClass } from '@/ui/index.ts';
import { describeSyncTrigger, type SyncHeadline } from './sync-headline.ts';

interface SyncStatusTriggerProps {
  headline: SyncHeadline;
  onOpen: () => void;
}

export function SyncStatusTrigger({ headline, onOpen }: SyncStatusTriggerProps) {
  const { tone, toneLabel, title, subtitle, openWork } = headline;
  return (
    <button
      type="button"
      className={joinClassNames('erp-sync', toneClass(tone))}
      aria-label={describeSyncTrigger(headline)}
      title={subtitle}
      onClick={onOpen}
    >
      <ToneMark tone={tone} />
      <span className="erp-sync__title">{title}</span>
      <Badge size="sm" tone={tone}>
        {toneLabel}
      </Badge>
      {openWork && <span className="erp-sync__open-work">{openWork}</span>}
    </button>
  );
}
