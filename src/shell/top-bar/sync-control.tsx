/*
 * Renders the sync button and opens the sync centre from it. App state passes through
 * readSyncCounts into describeSync, and the resulting headline feeds the visible text, the tooltip
 * and the accessible name alike. The centre's component is loaded on the first press and kept in
 * state only while it is open.
 */
import { useState } from 'react';
import { useAppField } from '@/app/app-state.tsx';
import type { Navigate } from '@/app/navigation.ts';
import { attempt } from '@/app/outcomes.ts';
import { useIsPhone } from '@/app/window-width.ts';
import type { SyncCenterModal } from '@/sync/widgets/sync-centre/sync-center-modal.tsx';
import { Badge, joinClassNames, ToneMark, toneClass } from '@/ui/index.ts';
import { readSyncCounts } from '../frame/sync-counts.ts';
import { NOT_ON_THIS_DEVICE } from '../not-on-this-device.ts';
import { describeSync, describeSyncTrigger } from './sync-headline.ts';

/** How sync stands, in as many words as there is room for. It opens the sync centre. */
export function SyncControl({ onNavigate }: { onNavigate: Navigate }) {
  const counts = readSyncCounts({
    syncSummary: useAppField('syncSummary'),
    syncMonitor: useAppField('syncMonitor'),
  });
  const headline = describeSync(useAppField('syncStatus'), counts);
  const { tone, toneLabel, title, subtitle, openWork, brief } = headline;
  const isPhone = useIsPhone();
  // Null means closed; a component means loaded and open, so no separate flag can disagree with
  // it.
  const [Centre, setCentre] = useState<typeof SyncCenterModal | null>(null);

  async function openCentre() {
    const load = () => import('@/sync/widgets/sync-centre/sync-center-modal.tsx');
    // Without a result from the import the state stays null and the centre stays closed.
    const loaded = await attempt(load, NOT_ON_THIS_DEVICE);
    // The outer arrow is needed: given the component itself, React would take it for an updater
    // function and call it.
    if (loaded) setCentre(() => loaded.SyncCenterModal);
  }

  // A phone shows only the brief text, while the accessible name keeps the whole state. Elsewhere
  // the badge is dropped where it would repeat the title, as when both read "Sincronizando".
  return (
    <>
      <button
        type="button"
        className={joinClassNames('erp-sync', toneClass(tone))}
        aria-label={describeSyncTrigger(headline)}
        title={subtitle}
        onClick={openCentre}
      >
        <ToneMark tone={tone} />
        {isPhone ? (
          brief
        ) : (
          <>
            {title}
            {toneLabel !== title && (
              <Badge size="sm" tone={tone}>
                {toneLabel}
              </Badge>
            )}
            {openWork && <span className="erp-sync__open-work">{openWork}</span>}
          </>
        )}
      </button>
      {Centre && <Centre open onClose={() => setCentre(null)} onNavigate={onNavigate} />}
    </>
  );
}
